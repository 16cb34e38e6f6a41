import { NO_DRAFT } from '../../../marks'
import { FilterDay } from '../../../ui/fields/FilterDate'
import { isPeriod, type Period } from './period'

type PeriodFieldsProps = {
  period: Period
  onChange: (period: Period) => void
  loading: boolean
}

/** The period of a report, and what is wrong with it. */
export const PeriodFields = ({ period, onChange, loading }: PeriodFieldsProps) => (
  <div className="k-toolbar flex-wrap" {...NO_DRAFT}>
    <span className="k-soft">من</span>
    <FilterDay
      className="max-w-40"
      aria-label="من تاريخ"
      value={period.from}
      onChange={(from) => onChange({ ...period, from })}
    />
    <span className="k-soft">إلى</span>
    <FilterDay
      className="max-w-40"
      aria-label="إلى تاريخ"
      value={period.to}
      onChange={(to) => onChange({ ...period, to })}
    />
    {!isPeriod(period.from, period.to) ? (
      <p className="k-bad" role="alert">
        حدد فترة صحيحة
      </p>
    ) : (
      loading && (
        <p className="k-faint" role="status">
          جارٍ التحميل…
        </p>
      )
    )}
  </div>
)
