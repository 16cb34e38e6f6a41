import type { ExpensesPage } from '../../../api/kestav/expenses'
import { formatNumber } from '../../../format'
import { Money } from '../../../ui/Money'
import type { Tone } from '../../../ui/tones'
import { CategoryIcon } from './CategoryIcon'

const CategoryBarColours: readonly Tone[] = ['violet', 'azure', 'warning', 'success', 'danger', 'neutral']

type CategorySharesProps = {
  /** Absent until loaded. */
  shares: ExpensesPage['by_category'] | undefined
  /** Why they aren't there. */
  missing: string | false
  /** The category by which the list is filtered. */
  chosen: string
  onChoose: (category: string) => void
}

/** Where the money of the listed expenses goes. A press shows one category alone, and another one all of them. */
export function CategoryShares({ shares = [], missing, chosen, onChoose }: CategorySharesProps) {
  const total = shares.reduce((sum, { amount }) => sum + amount, 0)
  return (
    <section aria-label="توزيع المصاريف حسب الفئة">
      <header className="px-4 pt-2 pb-1">
        <h2 className="text-md font-semibold">حسب الفئة</h2>
        <p className="k-faint text-xs">للمصاريف المعروضة حالياً</p>
      </header>
      {shares.length === 0 && <p className="k-faint px-4 py-3">{missing || 'لا توجد بيانات'}</p>}
      {shares.map(({ key, label, icon, amount, count }, place) => {
        const share = total === 0 ? 0 : Math.round((amount / total) * 100)
        return (
          <button
            key={key}
            type="button"
            className="k-share"
            data-tone={CategoryBarColours[place % CategoryBarColours.length]}
            aria-pressed={chosen === key}
            onClick={() => onChoose(chosen === key ? '' : key)}
          >
            <span className="flex items-center gap-2">
              <CategoryIcon icon={icon} />
              <span className="k-cut">{label}</span>
              <span className="k-faint k-ltr ms-auto text-xs">{share}%</span>
            </span>
            <span className="meter block">
              <i style={{ width: `${Math.max(share, 2)}%` }} />
            </span>
            <span className="flex justify-between text-xs">
              <Money exact amount={amount} />
              <span className="k-faint">{formatNumber(count)} مصروف</span>
            </span>
          </button>
        )
      })}
    </section>
  )
}
