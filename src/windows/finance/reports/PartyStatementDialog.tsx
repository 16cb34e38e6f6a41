import { finance, type FinanceParty as Statement } from '../../../api/kestav/finance'
import { DetailRow } from '../../../ui/DetailRow'
import { DetailsDrawer } from '../../../ui/dialogs/DetailsDrawer'
import { FeatureExplainer } from '../../../ui/FeatureExplainer'
import { formatAmount } from '../../../ui/formatMoney'
import { useRead } from '../../../ui/lists/useRead'
import { Money } from '../../../ui/Money'
import { Sentence } from '../../../ui/Sentence'
import { wordLabel } from '../../../ui/wordLabel'
import { DrawerRead, DrawerSection } from '../DrawerRead'
import type { FinanceParty } from '../financeRecords'
import { FinanceSourceLabels, FinanceStatusLabels } from '../financeWords'

type PartyStatementDialogProps = {
  /** None closes the statement. */
  party: FinanceParty | null
  onClose: () => void
  onVoucher: (id: number) => void
}

/** What a customer or supplier owes, has paid in advance, and which vouchers made it so. */
export function PartyStatementDialog({ party, onClose, onVoucher }: PartyStatementDialogProps) {
  const read = useRead({
    queryKey: ['finance', 'party-statement', party?.type, party?.id],
    queryFn: () => finance.party(party?.type ?? '', party?.id ?? 0),
    enabled: party !== null,
    placeholderData: undefined,
  })
  const statement = read.data
  return (
    <DetailsDrawer
      open={party !== null}
      title={`كشف حساب ${statement?.name ?? 'الجهة'}`}
      onClose={onClose}
      actions={
        <FeatureExplainer text="الكشف يعرض المستندات المستحقة والحركات المالية المسجلة. الدين والرصيد المقدم يظهران منفصلين؛ اضغط على حركة لفتح سندها." />
      }
    >
      {!statement && <DrawerRead read={read} loading="جارٍ تحميل الكشف…" />}
      <DetailRow label="الدين الحالي" value={<Money exact amount={statement?.debt} />} />
      <DetailRow label="الرصيد المقدم المتاح" value={<Money exact amount={statement?.credit} />} />
      {statement && <StatementLists statement={statement} onVoucher={onVoucher} />}
    </DetailsDrawer>
  )
}

const StatementLists = ({ statement, onVoucher }: { statement: Statement; onVoucher: (id: number) => void }) => (
  <>
    <DrawerSection title="المستندات المستحقة">
      {statement.invoices.map(({ type, id, number, remaining }) => (
        <DetailRow
          key={`${type} ${id}`}
          label={<Sentence text={`${FinanceSourceLabels[type] ?? 'مستند'} #${number}`} />}
          value={<Money exact amount={remaining} />}
        />
      ))}
      {statement.invoices.length === 0 && <p className="k-faint py-1">لا توجد فواتير مستحقة</p>}
    </DrawerSection>
    <DrawerSection title="الحركات المالية">
      {statement.movements?.map(({ id, number, transaction_date, category_label, amount, status }) => (
        <button key={id} type="button" className="k-detail w-full hover:bg-violet-tint" onClick={() => onVoucher(id)}>
          <span className="text-start">
            <bdi>{number}</bdi> · <bdi>{transaction_date}</bdi> · {category_label}
          </span>
          <span className="whitespace-nowrap">
            {formatAmount(amount)} · {wordLabel(FinanceStatusLabels, status)}
          </span>
        </button>
      ))}
    </DrawerSection>
  </>
)
