import { DetailRow } from '../../../ui/DetailRow'
import { FeatureExplainer } from '../../../ui/FeatureExplainer'
import { Money } from '../../../ui/Money'
import type { CollectionRequest } from '../financeHandoff'
import { AmountField } from './fields'
import type { FormPart } from './formPart'

type CollectionFieldsProps = FormPart & {
  collection: CollectionRequest
  /** What is still due on it, as far as that is known. */
  due: number | undefined
}

/** Which document is collected; only the amount is open. */
export function CollectionFields({ collection, due = collection.remaining, ...part }: CollectionFieldsProps) {
  const branch = part.meta.branches.find(({ id }) => String(id) === part.values.branch_id)
  return (
    <>
      <div className="k-box">
        <b>{collection.customerName}</b>
        <DetailRow
          label={collection.documentKind === 'credit_plan' ? 'الدين المستهدف' : 'الفاتورة المستهدفة'}
          value={<span className="k-ltr">#{collection.invoiceId}</span>}
        />
        <DetailRow label="المتبقي عند فتح الملف" value={<Money exact amount={collection.remaining} />} />
        {due !== collection.remaining && (
          <DetailRow label="المتبقي الآن" value={<Money exact amount={due} className="k-warn" />} />
        )}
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
