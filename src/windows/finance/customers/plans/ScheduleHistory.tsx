import type { InstalmentPlan } from '../../../../api/kestav/customers'
import { formatDateTime, formatNumber } from '../../../../format'
import { formatMoney } from '../../../../ui/formatMoney'
import { Sentence } from '../../../../ui/Sentence'
import { scheduleChanges } from './scheduleRows'

type Change = ReturnType<typeof scheduleChanges>[number]

function changeText(change: Change): string {
  if (change.kind === 'dropped') return `أُلغي قسط غير مرتبط بدفعات #${change.number} · ${formatMoney(change.total)}`
  const { kind, number, from, to } = change
  const name = kind === 'added' ? 'قسط جديد' : 'قسط'
  return `${name} #${number}: ${from.date} ← ${to.date} · ${formatMoney(from.total)} ← ${formatMoney(to.total)}`
}

/** Who moved the plan's instalments, when and why. */
export const ScheduleHistory = ({ plan: { history, history_total } }: { plan: InstalmentPlan }) => (
  <details className="k-box full">
    <summary className="font-semibold">تاريخ تعديل الجدولة ({formatNumber(history_total)})</summary>
    {history.length === 0 && <p className="k-soft pt-2">لم تجرِ تعديلات على هذه الجدولة.</p>}
    {history.length > 0 && (
      <ul className="k-timeline">
        {history.map((entry) => (
          <li key={entry.id}>
            <b>
              <Sentence text={entry.reason} />
            </b>
            <small>
              <Sentence text={`${entry.actor} · ${formatDateTime(entry.date)}`} />
            </small>
            {scheduleChanges(entry).map((change) => (
              <div key={`${change.kind} ${change.number}`} className="text-xs">
                <Sentence text={changeText(change)} />
              </div>
            ))}
          </li>
        ))}
      </ul>
    )}
    {history_total > history.length && (
      <p className="k-faint text-xs">
        عرض آخر {formatNumber(history.length)} تعديل من {formatNumber(history_total)}.
      </p>
    )}
  </details>
)
