import { useState } from 'react'
import type { SavedCommand } from '../../../../shared/recovery'
import { stockOperations } from '../../../api/kestav/stockOperations'
import type { StockCommandResult } from '../../../api/stockCommands'
import { formatDateTime, formatNumber } from '../../../format'
import { ConfirmDialog } from '../../../ui/dialogs/ConfirmDialog'
import { Sentence } from '../../../ui/Sentence'
import { useWrite } from '../../../ui/writes/useWrite'
import { STOCK_FAMILIES, useSavedRequests } from './queries'

type SavedStockRequestsProps = {
  scope: string
  active: boolean
  /** A form is open: re-sending would close it. */
  disabled: boolean
  onDone: (receipt: Awaited<ReturnType<typeof stockOperations.retry>>) => void
}

/** Requests whose answer was lost. Sent again as they were, the server carries each of them out once. */
export function SavedStockRequests({ scope, active, disabled, onDone }: SavedStockRequestsProps) {
  const { data } = useSavedRequests(scope, active)
  const [chosen, choose] = useState<string | null>(null)
  const retry = useWrite({
    send: stockOperations.retry,
    success: () => 'تمت مراجعة الطلب الأصلي',
    report: (_, receipt) => {
      choose(null)
      onDone(receipt)
    },
    refreshes: STOCK_FAMILIES,
  })
  const items = data?.items ?? []
  return (
    <>
      {items.length > 0 && (
        <details className="k-panel flex-none">
          <summary className="px-4 py-2 font-semibold">
            طلبات مخزون محفوظة للمراجعة ({formatNumber(items.length)})
          </summary>
          <p className="k-soft px-4 pb-1 text-xs">
            راجع نفس الطلب إذا فقدت الرد؛ KESTAV يتحقق من رقمه ويحميك من تكرار الخصم.
          </p>
          <ul className="max-h-40 overflow-auto px-4 pb-2" aria-label="طلبات المخزون المحفوظة">
            {items.map(({ key, request, created, refused }) => (
              <li key={key} className="flex items-center justify-between gap-3 border-line py-1.5 not-first:border-t">
                <span>
                  <Sentence text={`${requestLabel(request.path)} · ${formatDateTime(created)}`} />
                  {refused && <span className="k-warn"> · رفضه KESTAV عند آخر مراجعة</span>}
                </span>
                <button
                  type="button"
                  className="k-btn sm"
                  disabled={disabled || retry.isPending}
                  onClick={() => choose(key)}
                >
                  مراجعة نفس الطلب
                </button>
              </li>
            ))}
          </ul>
        </details>
      )}
      <ConfirmDialog
        open={chosen !== null}
        title="مراجعة الطلب الأصلي"
        message="سيُرسل نفس رقم الطلب وبياناته المحفوظة. إذا نُفذ سابقاً يظهر تأكيده بدون تسجيله مرتين."
        confirmLabel="مراجعة الطلب"
        busy={retry.isPending}
        onConfirm={() => chosen && retry.mutate(chosen)}
        onClose={() => !retry.isPending && choose(null)}
      />
    </>
  )
}

function requestLabel(path: SavedCommand['request']['path']): string {
  if (path.includes('/writeoffs')) return 'سند تلف / عكس'
  if (path.includes('/rules')) return 'حد طلب'
  return path.includes('/locations') ? 'مخزن' : 'تحويل مخزون'
}

/** A receipt of the branches' or the warehouses' stock, not of the places inside a branch. */
export const isLedgerReceipt = (receipt: object): receipt is StockCommandResult => 'ledger_kind' in receipt
