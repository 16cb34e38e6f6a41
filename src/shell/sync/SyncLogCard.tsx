import { ListChecks } from 'lucide-react'
import type { OfflineOperation, OperationStatus } from '../../../shared/offline'
import { desktopBridge, isDesktop } from '../../api/bridge'
import { formatDateTime } from '../../format'
import { ConnectionStore } from '../../state/connection'
import { OfflineStatusStore } from '../../state/offlineStatus'
import { toast } from '../../state/toasts'
import { formatMoney } from '../../ui/formatMoney'
import { pressedOnce } from '../../ui/keys/pressedOnce'
import { Sentence } from '../../ui/Sentence'
import { SettingsNote, SettingsSection } from '../../ui/settingsBlocks'
import type { useDiscardRefused, useSynchronize } from '../settings/offlineWrites'

const SYNC_STATUS_LABELS: Record<OperationStatus, string> = {
  pending: 'بانتظار المزامنة',
  syncing: 'جارٍ الإرسال',
  conflict: 'تحتاج مراجعة',
  done: 'تم التسجيل',
  cancelled: 'طلب محلي ملغى',
}

type SyncLogProps = {
  synchronize: ReturnType<typeof useSynchronize>
  discard: ReturnType<typeof useDiscardRefused>
}

export function SyncLogCard(writes: SyncLogProps) {
  const operations = OfflineStatusStore((s) => s.status.operations)
  return (
    <SettingsSection title="سجل المزامنة" icon={ListChecks}>
      {operations.length === 0 ? (
        <SettingsNote>لا توجد عمليات محلية لهذا الحساب.</SettingsNote>
      ) : (
        <ul className="k-sync-log">
          {operations.map((operation) => (
            <SyncLogEntry key={operation.id} operation={operation} {...writes} />
          ))}
        </ul>
      )}
    </SettingsSection>
  )
}

function SyncLogEntry({ operation, synchronize, discard }: SyncLogProps & { operation: OfflineOperation }) {
  const online = ConnectionStore((s) => s.status === 'online')
  const syncing = OfflineStatusStore((s) => s.status.syncing)
  const { id, kind, label, status, createdAt, invoiceNo, localInvoiceNo, error, canDiscard } = operation
  return (
    <li>
      <div className="top">
        <b>
          <Sentence text={`${titleOf(operation)} — ${label}`} />
        </b>
        <span className="k-soft">{SYNC_STATUS_LABELS[status]}</span>
      </div>
      <p>
        {kind === 'hr' ? hrOutcome(status) : formatMoney(operation.total)} · <bdi>{formatDateTime(createdAt)}</bdi>
      </p>
      <p className="k-ltr">{invoiceNo ?? id}</p>
      {localInvoiceNo && <p className="k-ltr">{localInvoiceNo}</p>}
      {error && (
        <p className="k-bad">
          <Sentence text={error} />
        </p>
      )}
      <div className="k-toolbar">
        {kind === 'pos' && (
          <button type="button" className="k-btn sm" onClick={() => void printReceipt(id)}>
            طباعة الإيصال المحلي
          </button>
        )}
        {status === 'conflict' && (
          <button
            type="button"
            className="k-btn sm"
            disabled={!online || synchronize.isPending || syncing}
            onClick={() => synchronize.mutate(id)}
          >
            إعادة التحقق بنفس المعرّف
          </button>
        )}
        {canDiscard && (
          <button
            type="button"
            className="k-btn sm danger-quiet"
            disabled={discard.isPending || syncing}
            onClick={pressedOnce(() => discard.mutate(id))}
          >
            إلغاء الطلب المرفوض
          </button>
        )}
      </div>
    </li>
  )
}

function titleOf({ kind, reserved }: OfflineOperation): string {
  if (kind === 'finance') return 'مسودة مالية — بدون أثر على الأرصدة'
  if (kind === 'hr') return 'الموارد البشرية'
  return reserved ? 'بيع من حصة الجهاز' : 'بيع للمورد'
}

function hrOutcome(status: OperationStatus): string {
  if (status === 'done') return 'تم التأكيد المركزي'
  return status === 'cancelled' ? 'أُلغي الطلب المحلي المرفوض' : 'بانتظار التأكيد المركزي'
}

async function printReceipt(id: string) {
  if (!isDesktop()) return
  try {
    await desktopBridge().offline.printPosSale(id)
  } catch (error) {
    toast.error(error instanceof Error ? error.message : String(error))
  }
}
