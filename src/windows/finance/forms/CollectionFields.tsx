import { DetailRow } from '../../../ui/DetailRow'
import { FeatureExplainer } from '../../../ui/FeatureExplainer'
import { FinanceMoney } from '../FinanceMoney'
import type { CollectionRequest } from '../financeHandoff'
import { AmountField } from './fields'
import type { FormPart } from './formPart'

/** Which document is collected; only the amount is open. */
export function CollectionFields({ collection, ...part }: FormPart & { collection: CollectionRequest }) {
  const branch = part.meta.branches.find(({ id }) => String(id) === part.values.branch_id)
  return (
    <>
      <div className="k-box">
        <b>{collection.customerName}</b>
        <DetailRow
          label={collection.documentKind === 'credit_plan' ? 'الدين المستهدف' : 'الفاتورة المستهدفة'}
          value={<span className="k-ltr">#{collection.invoiceId}</span>}
        />
        <DetailRow label="المتبقي عند فتح الملف" value={<FinanceMoney amount={collection.remaining} />} />
        <DetailRow label="فرع العملية" value={branch?.name ?? '—'} />
        <p className="k-soft flex items-center gap-2 pt-2 text-xs">
          تحصيل مخصص لهذا المستند
          <FeatureExplainer text="يخصص المبلغ لهذا المستند فقط. عند الاعتماد يعاد التحقق من الدين وتتحدث الأقساط دون قبض إضافي. المسودة لا تغير الأرصدة. الدين المستقل السابق يحتاج اعتماداً في مراجعة الأرصدة الافتتاحية؛ تحصيله لا يولّد إيراداً جديداً." />
        </p>
      </div>
      <AmountField {...part} name="amount" label="المبلغ بالدينار" />
    </>
  )
}
