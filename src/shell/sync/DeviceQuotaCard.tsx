import { PackageCheck } from 'lucide-react'
import { ConnectionStore } from '../../state/connection'
import { OfflineStatusStore } from '../../state/offlineStatus'
import { SettingsAlert, SettingsNote, SettingsSection } from '../../ui/settingsBlocks'
import { useSettleQuota } from '../settings/offlineWrites'

/** Stock that is set aside for sales of this device. */
export function DeviceQuotaCard() {
  const online = ConnectionStore((s) => s.status === 'online')
  const stock = OfflineStatusStore((s) => s.status.stock)
  const settle = useSettleQuota()
  const rows = stock?.rows ?? []
  const hasSavedRequest = stock?.pendingRequest ?? false
  const hasUnused = rows.some((row) => row.available > 0)
  // Of a quota that was given back an empty row stays.
  const shown = rows.filter((row) => row.available !== 0 || row.used !== 0 || row.frozen)
  return (
    <SettingsSection title="حصة مخزون هذا الجهاز" icon={PackageCheck}>
      <SettingsNote>
        احجز الكمية من نافذة بيع للمورد وأنت متصل، ثم اختر «اعتماد البيع من حصة هذا الجهاز». الكمية المحجوزة محمية من
        البيع على الأجهزة الأخرى، ولا تُلغى تلقائياً عند الانقطاع.
      </SettingsNote>
      {shown.length === 0 ? (
        <SettingsNote>لا توجد حصة محجوزة لهذا المستخدم والفرع.</SettingsNote>
      ) : (
        <ul className="max-h-[220px] overflow-auto">
          {shown.map(({ id, name, color, available, used, frozen }) => (
            <li key={id} className="k-row">
              <span className="k-cut">{color ? `${name} · ${color}` : name}</span>
              <span className="k-soft">
                {frozen ? 'مجمّدة لحين تأكيد الإعادة' : `متبقي ${available} · مستخدم ${used}`}
              </span>
            </li>
          ))}
        </ul>
      )}
      <button
        type="button"
        className="k-btn my-2"
        disabled={!online || settle.isPending || stock?.busy || !(hasSavedRequest || hasUnused)}
        onClick={() => settle.mutate(hasSavedRequest)}
      >
        {settle.isPending
          ? 'جارٍ التأكيد…'
          : hasSavedRequest
            ? 'استئناف طلب الحصة المحفوظ'
            : 'إعادة الحصة غير المستخدمة'}
      </button>
      <SettingsNote>
        عند الإعادة تتوقف الكمية محلياً قبل إرسال الطلب، وتبقى متوقفة إذا انقطع الاتصال حتى تأكيد السيرفر. الكميات
        المستخدمة في بيع محفوظ لا تُعاد.
      </SettingsNote>
      <SettingsAlert message={settle.error?.message ?? stock?.error} />
    </SettingsSection>
  )
}
