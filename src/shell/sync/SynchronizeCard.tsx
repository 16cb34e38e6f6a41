import { CloudUpload, RefreshCw } from 'lucide-react'
import { formatDateTime } from '../../format'
import { ConnectionStore } from '../../state/connection'
import { OfflineStatusStore } from '../../state/offlineStatus'
import { joinClasses } from '../../ui/classes'
import { SettingsAlert, SettingsNote, SettingsRow, SettingsSection } from '../../ui/settingsBlocks'
import type { useSynchronize } from '../settings/offlineWrites'

export function SynchronizeCard({ synchronize }: { synchronize: ReturnType<typeof useSynchronize> }) {
  const online = ConnectionStore((s) => s.status === 'online')
  const { available, lastCachedAt, pending, conflicts, syncing, error } = OfflineStatusStore((s) => s.status)
  const running = synchronize.isPending || syncing
  return (
    <SettingsSection title="الأوفلاين والمزامنة" icon={CloudUpload}>
      <SettingsNote>
        {available
          ? 'التخزين المحلي المشفّر جاهز لهذا المستخدم والفرع.'
          : 'يلزم تسجيل دخول أونلاين لتجهيز الوصول المحلي.'}
      </SettingsNote>
      <SettingsNote>
        آخر بيانات محفوظة: <bdi>{lastCachedAt ? formatDateTime(lastCachedAt) : 'لم تُحمّل بيانات بعد'}</bdi>
      </SettingsNote>
      <SettingsRow title={`${pending} بانتظار المزامنة · ${conflicts} تحتاج مراجعة`}>
        <button type="button" className="k-btn" disabled={!online || running} onClick={() => synchronize.mutate(null)}>
          <RefreshCw className={joinClasses('i', running && 'k-spin')} />
          مزامنة الآن
        </button>
      </SettingsRow>
      <SettingsNote>
        تتوفر النسخة المحلية والبيع للمورد ونقطة البيع من حصة الجهاز. البيع المعتمد يُحفظ برقم محلي ويستهلك الحصة فوراً،
        مع الدفع النقدي أو التحويل أو الآجل في نقطة البيع، ثم يتزامن بنفس المعرّف. المسودة العادية تنتظر تحقق السيرفر ولا
        تُعد إيصالاً. الأرصدة المعروضة تتحدث بعد المزامنة؛ التعديلات والإلغاءات والتحصيلات المنفصلة تحتاج اتصالاً.
      </SettingsNote>
      <SettingsNote>
        الوصول المحلي صالح حتى 24 ساعة من آخر تحقق أونلاين. عملياتك المحفوظة تبقى بعد انتهاء الوصول، وتظهر عند دخول نفس
        المستخدم والفرع.
      </SettingsNote>
      <SettingsAlert message={synchronize.error?.message ?? error} />
    </SettingsSection>
  )
}
