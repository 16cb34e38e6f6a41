import { useRead } from '../../../../ui/lists/useRead'
import { Money } from '../../../../ui/Money'
import { PanelCard } from '../../../../ui/PanelCard'
import { StatBox } from '../../../../ui/StatBox'
import { FailureNote } from '../../../../ui/writes/FailureNote'
import { PeriodFields } from '../PeriodFields'
import { isPeriod } from '../period'
import { branchQueries } from '../queries'
import { usePeriod } from '../usePeriod'
import { ExpenseClassificationList } from './ExpenseClassificationList'

/** How a period's expenses fall on the branches. */
export function BranchExpenseReport({ active }: { active: boolean }) {
  const [period, setPeriod] = usePeriod()
  const { from, to } = period
  const isValid = isPeriod(from, to)
  const enabled = active && isValid
  const query = useRead({ ...branchQueries.expenseReport(from, to), enabled })
  const { data: report, error } = query
  return (
    <>
      <PeriodFields period={period} onChange={setPeriod} loading={query.isLoading} />
      <div className="branch-sheet">
        {isValid && <FailureNote error={error} missing="مجاميع المصاريف" />}
        {isValid && report && (
          <>
            <div className="branch-boxes">
              <StatBox label="إجمالي مصاريف الشركة" value={<Money exact amount={report.company_total} />} />
              <StatBox label="إدارة رئيسية" value={<Money exact amount={report.central} />} />
              <StatBox label="غير مرتبط بفرع" value={<Money exact amount={report.unassigned} />} />
              <StatBox
                label="مجموع الفروع"
                value={<Money exact amount={report.branches.reduce((sum, { amount }) => sum + amount, 0)} />}
              />
            </div>
            <PanelCard title="مصاريف كل فرع (مباشر + حصة المشترك)">
              {report.branches.length === 0 && <p className="k-faint">لا مصاريف بهذه الفترة</p>}
              {report.branches.map(({ branch_id, branch, amount }) => (
                <div key={branch_id} className="k-row">
                  <span>{branch}</span>
                  <Money exact amount={amount} />
                </div>
              ))}
            </PanelCard>
          </>
        )}
        <ExpenseClassificationList period={period} enabled={enabled} />
      </div>
    </>
  )
}
