import { z } from 'zod'

const shortText = z.string().trim().max(150).optional()
const note = z.string().max(2_000).optional()
const money = z.number().min(0).max(1_000_000_000_000).optional()
const recordId = z.int().min(1)
const phone = z.string().max(20).optional()
const address = z.string().max(255).optional()
const item = z.strictObject({
  product_id: recordId,
  quantity: z.number().gt(0).max(10_000),
  /** The product option. */
  color: z.string().max(100).optional(),
})
const purchaseItem = item.extend({ unitCost: money })

/** What the assistant may prepare, and the fields that each form takes from it. */
export const draftSchemas = {
  product: z.strictObject({
    name: shortText,
    sku: shortText,
    barcode: shortText,
    description: note,
    buyPrice: money,
    salePrice: money,
  }),
  customer: z.strictObject({ name: shortText, phone, city: z.string().max(100).optional(), address, note }),
  expense: z.strictObject({ title: shortText, amount: money, note }),
  receipt: z.strictObject({ amount: money, note }),
  sale: z.strictObject({ items: z.array(item).max(12).optional() }),
  purchase: z.strictObject({ items: z.array(purchaseItem).max(12).optional(), note, supplierInvoiceNo: shortText }),
  supplier: z.strictObject({ name: shortText, phone, phone2: phone, address }),
  supplier_payment: z.strictObject({ supplier_id: recordId, amount: money, documentNumber: shortText, note }),
  return: z.strictObject({ order_id: recordId }),
  transfer: z.strictObject({ items: z.array(item).min(1).max(12), note }),
}
export type DraftKind = keyof typeof draftSchemas
export type DraftFields<Kind extends DraftKind = DraftKind> = z.infer<(typeof draftSchemas)[Kind]>

export const DRAFT_REFUSAL =
  'المسودة تتضمن حقولاً غير مدعومة أو قيماً غير صالحة. اطلب حقولاً أساسية فقط، وحدد الأطراف والحسابات داخل النموذج الأصلي.'

/** The fields as a form may take them; throws a text for the user otherwise. */
export function validateDraft(kind: string, fields: unknown): DraftFields {
  if (!Object.hasOwn(draftSchemas, kind)) throw new Error('نوع المسودة غير مدعوم')
  const draft = draftSchemas[kind as DraftKind].safeParse(fields)
  if (!draft.success) throw new Error(DRAFT_REFUSAL)
  return draft.data
}
