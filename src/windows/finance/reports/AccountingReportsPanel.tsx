import { Printer } from 'lucide-react'
import { type ReactNode, useState } from 'react'
import { finance } from '../../../api/kestav/finance'
import { NO_DRAFT } from '../../../marks'
import { FeatureExplainer } from '../../../ui/FeatureExplainer'
import { SelectField } from '../../../ui/fields/SelectField'
import { IconButton } from '../../../ui/IconButton'
import { useRead } from '../../../ui/lists/useRead'
import { printing } from '../printing'
import { trialQuery } from '../queries'
import { CashFlowTable, LedgerTable, OperationalTable } from './ReportTables'
import { type AccountingReportKind, isLedgerReport, LEDGER_REPORTS, REPORT_LABELS, startOf } from './reportKinds'

const KINDS = (Object.keys(REPORT_LABELS) as AccountingReportKind[]).map((value) => ({
  value,
  label: REPORT_LABELS[value],
}))

type AccountingReportsPanelProps = {
  /** YYYY-MM-DD, or empty. */
  from: string
  to: string
  /** The table of the journal. */
  journal: ReactNode
  canPrint: boolean
}

/** The journal, and what adds up from it. */
export function AccountingReportsPanel({ from, to, journal, canPrint }: AccountingReportsPanelProps) {
  const [kind, setKind] = useState<AccountingReportKind>('journal')
  const start = startOf(kind, from)
  // Read by the window's figures, or by the report itself.
  const { data: trial } = useRead({ ...trialQuery(start, to), enabled: false })

  function print() {
    if (kind === 'journal') return
    const report = isLedgerReport(kind) ? LEDGER_REPORTS[kind].print : kind === 'cash' ? 'cash-flow' : kind
    printing(finance.printReport(report, start, to))
  }
  return (
    <>
      <div className="k-toolbar" {...NO_DRAFT}>
        <SelectField
          aria-label="التقرير المحاسبي"
          className="h-9 w-60"
          value={kind}
          options={KINDS}
          onChange={setKind}
        />
        <FeatureExplainer text="ميزان المراجعة يعرض القيود المتوازنة. الربح يختلف عن النقد؛ أصل القروض وتحويلات الحسابات لا تدخل في الربح. الميزانية تعرض الأرصدة المتراكمة حتى تاريخ النهاية." />
        {canPrint && kind !== 'journal' && (
          <IconButton label="طباعة التقرير" onClick={print}>
            <Printer className="i" />
          </IconButton>
        )}
        {trial?.opening_migration_complete === false && (
          <span className="k-warn">راجع الأرصدة الافتتاحية قبل اعتماد تقرير شامل للشركة.</span>
        )}
      </div>
      {kind === 'journal' ? (
        journal
      ) : isLedgerReport(kind) ? (
        <LedgerTable key={kind} kind={kind} from={start} to={to} />
      ) : kind === 'cash' ? (
        <CashFlowTable from={from} to={to} />
      ) : (
        <OperationalTable key={kind} kind={kind} from={from} to={to} />
      )}
    </>
  )
}
