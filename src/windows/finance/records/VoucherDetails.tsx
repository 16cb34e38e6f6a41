import { type FinanceVoucher, finance } from '../../../api/kestav/finance'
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
import { FinanceActionLabels, FinanceSourceLabels } from '../financeWords'
import { printing } from '../printing'
import { recordQuery } from '../queries'
import { FinanceAttachments } from './FinanceAttachments'
import { FINANCE_OPERATIONS } from './operationWords'
import { PrintRecord, RecordAction } from './RecordAction'
import type { RecordProps } from './recordProps'
import { partyOf, voucherActions } from './voucherActions'

export function VoucherDetails({ id, active, meta, can, online, onClose, ...props }: RecordProps) {
  const read = useRead({ ...recordQuery('voucher', id, finance.voucher), enabled: active })
  const voucher = read.data
  return (
    <DetailsDrawer
      open
      title={voucher?.number ?? 'تفاصيل العملية'}
      onClose={onClose}
      actions={can('print') && <PrintRecord onClick={() => printing(finance.print('finance_voucher', id))} />}
      footer={voucher && <VoucherActions {...{ voucher, meta, online }} {...props} />}
    >
      {voucher ? (
        <>
          <VoucherFacts voucher={voucher} />
          <FinanceAttachments
            key={id}
            kind="voucher"
            id={id}
            attachments={voucher.attachments ?? []}
            canUpload={can('create') && online}
          />
        </>
      ) : (
        <DrawerRead read={read} loading="جارٍ تحميل التفاصيل…" />
      )}
    </DetailsDrawer>
  )
}

type VoucherActionsProps = Pick<RecordProps, 'meta' | 'online' | 'onParty' | 'onEdit' | 'onOperation'> & {
  voucher: FinanceVoucher
}

function VoucherActions({ voucher, meta, online, onParty, onEdit, onOperation }: VoucherActionsProps) {
  const party = partyOf(voucher)
  const { canEdit, operations } = voucherActions(voucher, meta)
  if (!party && !canEdit && operations.length === 0) return null
  return (
    <>
      {party && <RecordAction label="كشف حساب الجهة" onClick={() => onParty(party)} />}
      {canEdit && <RecordAction label="تعديل المسودة" disabled={!online} onClick={() => onEdit(voucher)} />}
      {operations.map((operation) => {
        const { label, look, offline } = FINANCE_OPERATIONS[operation]
        return (
          <RecordAction
            key={operation}
            {...{ label, look }}
            disabled={!online && !offline}
            onClick={() => onOperation({ operation, record: voucher })}
          />
        )
      })}
    </>
  )
}

function VoucherFacts({ voucher }: { voucher: FinanceVoucher }) {
  const { allocations = [], journal, audit = [] } = voucher
  const hasShares = allocations.some(({ type }) => type.startsWith('credit_plan_'))
  return (
    <>
      <DetailRow label="الحالة" value={<FinanceStatusChip state={voucher.status} />} />
      <DetailRow label="المبلغ" value={<Money exact amount={voucher.amount} />} />
      <DetailRow label="سبب العملية" value={voucher.category_label} />
      <DetailRow label="الجهة" value={voucher.party_name || '—'} />
      <DetailRow label="الحساب" value={voucher.account_name || '—'} />
      <DetailRow label="التاريخ" value={<span className="k-ltr">{voucher.transaction_date}</span>} />
      {voucher.notes && (
        <p className="py-2 whitespace-pre-wrap select-text">
          <Sentence text={voucher.notes} />
        </p>
      )}
      {allocations.length > 0 && (
        <DrawerSection
          title="المستندات المرتبطة"
          help={
            hasShares && (
              <FeatureExplainer text="حصص الأقساط جزء من سداد المستند، ولا تمثل قبضاً إضافياً. عند عكس السند ترجع حصصه فقط، وتبقى التسديدات الأخرى محفوظة." />
            )
          }
        >
          {allocations.map(({ type, id, amount, before, after }) => (
            <DetailRow
              key={`${type} ${id}`}
              label={<Sentence text={`${FinanceSourceLabels[type] ?? 'مستند مالي'} #${id}`} />}
              value={
                <span>
                  <Money exact amount={amount} />
                  <small className="k-faint block">
                    قبل: {formatAmount(before)} · بعد: {formatAmount(after)}
                  </small>
                </span>
              }
            />
          ))}
        </DrawerSection>
      )}
      {journal && journal.length > 0 && (
        <DrawerSection
          title="القيد المحاسبي"
          help={
            <FeatureExplainer text="القيود المتوازنة تسجل الأثر مرة واحدة. تحصيل الديون أو أصل القرض لا يعد إيراداً أو مصروفاً جديداً." />
          }
        >
          {journal.map(({ id, debit, credit, amount }) => (
            <DetailRow key={id} label={`${debit} ← ${credit}`} value={<Money exact amount={amount} />} />
          ))}
        </DrawerSection>
      )}
      {audit.length > 0 && (
        <ul className="k-soft mt-4 text-xs">
          {audit.map(({ action, at, created_by }) => (
            <li key={`${action} ${at}`}>
              <Sentence
                text={`${FinanceActionLabels[action] ?? 'عملية موثقة'} · ${formatDateTime(at)} · مستخدم #${created_by}`}
              />
            </li>
          ))}
        </ul>
      )}
    </>
  )
}
