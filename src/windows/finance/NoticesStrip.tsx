import { Bell } from 'lucide-react'
import type { FinanceNotice } from '../../api/kestav/finance'
import { formatNumber } from '../../format'
import { formatAmount } from '../../ui/formatMoney'
import { Sentence } from '../../ui/Sentence'
import type { FinanceSelection } from './financeRecords'

const RECORDS = ['voucher', 'loan', 'account'] as const

/** What needs somebody's attention, out of the way until it is asked for. */
export function NoticesStrip({
  notices,
  onOpen,
}: {
  notices: FinanceNotice[]
  onOpen: (record: FinanceSelection) => void
}) {
  if (notices.length === 0) return null
  return (
    <details className="k-panel flex-none">
      <summary className="flex cursor-pointer items-center gap-2 px-4 py-2">
        <Bell className="i s t-warning" />
        تنبيهات مالية: {formatNumber(notices.length)} — اضغط لعرضها
      </summary>
      <div className="max-h-[clamp(80px,100vh_-_560px,160px)] overflow-auto border-t border-line">
        {notices.map(({ type, source_type, source_id, title, amount, date }) => {
          const record = RECORDS.find((known) => known === source_type)
          return (
            <button
              key={`${type} ${source_type} ${source_id} ${date}`}
              type="button"
              className="k-item"
              onClick={() => record && onOpen({ type: record, id: source_id })}
            >
              <span>
                <Sentence text={[title, formatAmount(amount), date].filter(Boolean).join(' · ')} />
              </span>
            </button>
          )
        })}
      </div>
    </details>
  )
}
