import { useRef } from 'react'
import { FeatureExplainer } from '../../../ui/FeatureExplainer'
import { AuditProblem } from './AuditProblem'
import { AuditSheet } from './AuditSheet'
import { useCameraCodes } from './useCameraCodes'

type AuditCameraScannerProps = {
  open: boolean
  onClose: () => void
  onRead: (code: string) => void
  /** What the last code has led to. */
  caption: string
}

export function AuditCameraScanner({ open, onClose, onRead, caption }: AuditCameraScannerProps) {
  const video = useRef<HTMLVideoElement>(null)
  const error = useCameraCodes(video, open, onRead)
  return (
    <AuditSheet open={open} title="مسح باركود الجرد" onClose={onClose}>
      <video ref={video} className="audit-camera" muted playsInline aria-label="معاينة مسح الباركود" />
      <p className="text-md text-center font-semibold" role="status">
        {caption}
      </p>
      <AuditProblem message={error} />
      <p className="k-soft flex items-center gap-2">
        حرّك القطعة خارج الإطار بين القراءات.
        <FeatureExplainer text="تمنع الكاميرا تكرار قراءة نفس الكود المتواصل. وضع التحديد يفتح بطاقة العدد، ووضع العد يضيف قطعة واحدة لكل قراءة جديدة. البيانات تحفظ كعد؛ لا تعدل المخزون حتى الترحيل." />
      </p>
    </AuditSheet>
  )
}
