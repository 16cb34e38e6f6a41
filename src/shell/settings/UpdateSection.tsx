import { Download } from 'lucide-react'
import { useState } from 'react'
import type { UpdateCheckResult } from '../../../shared/channels'
import { desktopBridge, isDesktop } from '../../api/bridge'
import { pressedOnce } from '../../ui/keys/pressedOnce'
import { SettingsNote, SettingsSection } from '../../ui/settingsBlocks'
import { useHostAction } from './useHostAction'

const MEGABYTE = 1_048_576

export function UpdateSection() {
  const [found, setFound] = useState<UpdateCheckResult | null>(null)
  /** An installer has been downloaded and verified. */
  const [ready, setReady] = useState(false)
  const { busy, message, run } = useHostAction('تعذّر تحديث التطبيق.')

  const check = () =>
    run(async () => {
      setReady(false)
      const result = await desktopBridge().updates.check()
      setFound(result)
      return result.available ? 'يتوفر إصدار جديد.' : 'أنت تستخدم أحدث إصدار متاح لهذا الجهاز.'
    })

  const download = () =>
    run(async () => {
      setReady((await desktopBridge().updates.download()).ready)
      return 'اكتمل التنزيل والتحقق من سلامة الملف. احفظ عملك ثم ثبّت التحديث.'
    })

  /** Comes back only when the application stays open; the host has said why. */
  const install = () =>
    run(async () => {
      await desktopBridge().updates.install()
      return ''
    })

  return (
    <SettingsSection title="تحديث KESTAV" icon={Download}>
      <SettingsNote>يُنزّل التحديث من خادمك عبر HTTPS ويُتحقق من حجمه وبصمته قبل تشغيل المثبّت.</SettingsNote>
      {found && (
        <SettingsNote>
          الإصدار الحالي: <b className="k-ltr">{found.current}</b> · المتاح: <b className="k-ltr">{found.latest}</b>
        </SettingsNote>
      )}
      <div className="k-toolbar py-2">
        <button
          type="button"
          className="k-btn"
          disabled={busy || !isDesktop() || !desktopBridge().updates}
          onClick={() => void check()}
        >
          فحص التحديثات
        </button>
        {found?.available && !ready && (
          <button type="button" className="k-btn" disabled={busy} onClick={() => void download()}>
            <span>
              تنزيل التحديث (<bdi dir="ltr">{Math.ceil(found.size / MEGABYTE)} MB</bdi>)
            </span>
          </button>
        )}
        {ready && (
          <button type="button" className="k-btn primary" disabled={busy} onClick={pressedOnce(() => void install())}>
            إغلاق آمن وتثبيت التحديث
          </button>
        )}
      </div>
      <p role="status" className="k-set-note">
        {busy ? 'جارٍ التنفيذ…' : message}
      </p>
    </SettingsSection>
  )
}
