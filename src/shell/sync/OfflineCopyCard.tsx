import { HardDriveDownload } from 'lucide-react'
import type { SnapshotStatus } from '../../../shared/offline'
import { formatDateTime, formatNumber } from '../../format'
import { ConnectionStore } from '../../state/connection'
import { OfflineStatusStore } from '../../state/offlineStatus'
import { SettingsAlert, SettingsNote, SettingsRow, SettingsSection } from '../../ui/settingsBlocks'
import { useDownloadSnapshot } from '../settings/offlineWrites'

/** The downloaded copy of the company's data. */
export function OfflineCopyCard() {
  const online = ConnectionStore((s) => s.status === 'online')
  const { available, syncing, snapshot, hr } = OfflineStatusStore((s) => s.status)
  const download = useDownloadSnapshot()
  const downloading = download.isPending || snapshot?.downloading === true
  const records = snapshot?.datasets.reduce((sum, { total }) => sum + total, 0) ?? 0
  return (
    <SettingsSection title="نسخة البيانات للأوفلاين" icon={HardDriveDownload}>
      <SettingsRow
        title={snapshot?.capturedAt ? 'النسخة المحلية مكتملة' : 'نزّل البيانات قبل العمل بدون نت'}
        hint={
          snapshot?.capturedAt
            ? formatDateTime(snapshot.capturedAt)
            : 'تشمل السجلات والتفاصيل المتاحة لصلاحياتك في هذا الفرع.'
        }
      >
        <button
          type="button"
          className="k-btn"
          disabled={!online || !available || downloading || syncing}
          onClick={() => download.mutate(false)}
        >
          {downloading ? 'جارٍ التنزيل…' : downloadLabel(snapshot)}
        </button>
      </SettingsRow>
      {snapshot && (snapshot.downloading || snapshot.resumable) && (
        <div className="pb-2">
          <SettingsNote>
            {formatNumber(snapshot.downloaded)} من {snapshot.total ? formatNumber(snapshot.total) : '…'} سجل · النسخة
            السابقة محفوظة حتى اكتمال التنزيل.
          </SettingsNote>
          <progress
            className="k-progress"
            aria-label="تقدّم تنزيل بيانات الأوفلاين"
            value={snapshot.downloaded}
            max={Math.max(1, snapshot.total)}
          />
        </div>
      )}
      {snapshot?.resumable && !snapshot.downloading && (
        <button
          type="button"
          className="k-link"
          disabled={!online || download.isPending}
          onClick={() => download.mutate(true)}
        >
          بدء تنزيل جديد مع إبقاء النسخة السابقة
        </button>
      )}
      {snapshot && snapshot.datasets.length > 0 && (
        <SettingsNote>
          {formatNumber(records)} سجل في {snapshot.datasets.length} مجموعة بيانات.
        </SettingsNote>
      )}
      {hr?.ready && (
        <SettingsNote>
          بيانات HR: {hr.people} ملف موظف، مع الدوام وآخر ٣ أشهر رواتب والسلف والإجازات.{' '}
          {hr.stale ? 'تحتاج تحديثاً بعد العمليات الأخيرة.' : 'جاهزة للعمل دون اتصال.'}
        </SettingsNote>
      )}
      {snapshot?.stale && (
        <p className="k-note my-2" data-tone="warning">
          حدثت عمليات بعد تنزيل النسخة؛ حدّثها للحصول على أحدث الأرصدة والمخزون.
        </p>
      )}
      <SettingsAlert message={download.error?.message ?? snapshot?.error} />
      <SettingsNote>
        التنزيل قابل للاستئناف بعد انقطاع الاتصال أو إعادة التشغيل. تظهر النسخة الجديدة بعد اكتمال جميع الصفحات، وتشمل
        البحث والفلترة محلياً. الصور والتقارير المطبوعة تحتاج اتصالاً حالياً.
      </SettingsNote>
    </SettingsSection>
  )
}

function downloadLabel(snapshot: SnapshotStatus | undefined): string {
  if (snapshot?.resumable) return 'استئناف التنزيل'
  return snapshot?.capturedAt ? 'تحديث النسخة' : 'تنزيل البيانات'
}
