import { finance, type LoanContract } from '../../../api/kestav/finance'
import { formatDateTime } from '../../../format'
import { DetailRow } from '../../../ui/DetailRow'
import { DetailsDrawer } from '../../../ui/dialogs/DetailsDrawer'
import { FeatureExplainer } from '../../../ui/FeatureExplainer'
import { formatAmount } from '../../../ui/formatMoney'
import { useRead } from '../../../ui/lists/useRead'
import { Money } from '../../../ui/Money'
import { Sentence } from '../../../ui/Sentence'
import { DrawerRead, DrawerSection } from '../DrawerRead'
import { FinanceStatusChip } from '../FinanceStatusChip'
import { printing } from '../printing'
import { recordQuery } from '../queries'
import { FinanceAttachments } from './FinanceAttachments'
import { loanActions } from './loanActions'
import { FINANCE_OPERATIONS } from './operationWords'
import { PrintRecord, RecordAction } from './RecordAction'
import type { RecordProps } from './recordProps'

export function LoanDetails({ id, active, can, online, onClose, onShow, onOperation }: RecordProps) {
  const read = useRead({ ...recordQuery('loan', id, finance.loan), enabled: active })
  const loan = read.data
  const operations = loan ? loanActions(loan, can) : []
  return (
    <DetailsDrawer
      open
      title={loan?.number ?? 'تفاصيل العملية'}
      onClose={onClose}
      actions={can('print') && <PrintRecord onClick={() => printing(finance.print('finance_loan', id))} />}
      footer={
        loan &&
        operations.length > 0 &&
        operations.map((operation) => {
          const { label, look, offline } = FINANCE_OPERATIONS[operation]
          return (
            <RecordAction
              key={operation}
              {...{ label, look }}
              disabled={!online && !offline}
              onClick={() => onOperation({ operation, record: loan })}
            />
          )
        })
      }
    >
      {loan ? (
        <>
          <LoanFacts loan={loan} onVoucher={(id) => onShow({ type: 'voucher', id })} />
          <FinanceAttachments
            key={id}
            kind="loan"
            id={id}
            attachments={loan.attachments ?? []}
            canUpload={can('create') && online}
          />
        </>
      ) : (
        <DrawerRead read={read} loading="جارٍ تحميل التفاصيل…" />
      )}
    </DetailsDrawer>
  )
}

function LoanFacts({ loan, onVoucher }: { loan: LoanContract; onVoucher: (id: number) => void }) {
  return (
    <>
      <DetailRow label="الجهة" value={loan.party_name} />
      <DetailRow label="الحالة" value={<FinanceStatusChip state={loan.status} />} />
      {loan.pending_vouchers?.map(({ id, number, amount }) => (
        <button key={id} type="button" className="k-btn wide my-1" onClick={() => onVoucher(id)}>
          طلب اعتماد {number} · {formatAmount(amount)}
        </button>
      ))}
      <DetailRow label="الأصل المتبقي" value={<Money exact amount={loan.remaining_principal} />} />
      <DetailRow label="الفوائد المتبقية" value={<Money exact amount={loan.remaining_interest} />} />
      <DetailRow label="الرسوم المتبقية" value={<Money exact amount={loan.remaining_fees} />} />
      <DetailRow label="الصافي عند التمويل" value={<Money exact amount={loan.received_amount} />} />
      <Schedule loan={loan} />
      {loan.salary_deductions?.map(({ payroll_item_id, amount }) => (
        <DetailRow
          key={payroll_item_id}
          label={`استقطاع مسير راتب #${payroll_item_id}`}
          value={<Money exact amount={amount} />}
        />
      ))}
      {loan.payments?.map(({ voucher_id, date, principal, interest, fees }) => (
        <DetailRow
          key={voucher_id}
          label={`قسط ${formatDateTime(date)}`}
          value={
            <button type="button" className="k-link" onClick={() => onVoucher(voucher_id)}>
              <Sentence text={`سند #${voucher_id} · ${formatAmount(principal + interest + fees)}`} />
            </button>
          }
        />
      ))}
    </>
  )
}

type Parts = Record<'principal' | 'interest' | 'fees', number>

const partsText = ({ principal, interest, fees }: Parts) =>
  `أصل ${formatAmount(principal)} · فائدة ${formatAmount(interest)} · رسوم ${formatAmount(fees)}`

function Schedule({ loan }: { loan: LoanContract }) {
  return (
    <DrawerSection
      title="جدول الأقساط"
      help={
        <FeatureExplainer text="الأصل والفائدة والرسوم تظهر منفصلة. السداد الجزئي يخفض المتبقي، واستقطاع الراتب لا يحرك الصندوق." />
      }
    >
      <ul>
        {loan.schedule?.map((row) => (
          <li key={row.number} className="border-b border-line py-2">
            <div className="flex items-center justify-between">
              <span className="font-medium">
                القسط {row.number} · <span className="k-ltr">{row.due_date}</span>
              </span>
              <FinanceStatusChip state={row.status} />
            </div>
            <small className="k-faint block">{partsText(row)}</small>
            <small className="k-soft block">المتبقي: {formatAmount(row.remaining)}</small>
          </li>
        ))}
      </ul>
      {loan.schedule_history?.map(({ version, rows }) => (
        <details key={version} className="border-b border-line py-2">
          <summary className="cursor-pointer">الجدولة السابقة · الإصدار {version}</summary>
          {rows.map((row) => (
            <small key={row.number} className="k-faint block">
              <Sentence text={`القسط ${row.number} · ${row.due_date} · ${partsText(row)}`} />
            </small>
          ))}
        </details>
      ))}
    </DrawerSection>
  )
}
