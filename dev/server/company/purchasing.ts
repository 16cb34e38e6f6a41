import { conflict, invalid } from '../http/refusal'
import type { Company } from './company'
import { sum } from './lists'
import { moveStock, optionOf, revalueStock } from './products'
import type { Purchase, Supplier, SupplierPayment } from './records'
import { timestamp } from './time'

/** Costs may have a fraction; sums of them carry a trace of its binary form, which would leave a debt of nothing. */
export const exactly = (amount: number) => Math.round(amount * 1_000) / 1_000

export const purchaseTotal = (purchase: Pick<Purchase, 'items' | 'discount' | 'shipping'>) =>
  exactly(sum(purchase.items, (item) => item.quantity * item.unit_cost) - purchase.discount + purchase.shipping)

export const purchasePaid = (company: Company, purchase: Purchase) =>
  sum(
    company.supplierPayments.rows.filter((payment) => payment.purchase_id === purchase.id),
    (payment) => payment.amount,
  )

/** Above 0: the company owes the supplier. */
export const supplierBalance = (company: Company, supplier: Supplier) =>
  exactly(
    supplier.opening_balance +
      sum(
        company.purchases.rows.filter(
          ({ supplier_id, status }) => supplier_id === supplier.id && status === 'confirmed',
        ),
        purchaseTotal,
      ) -
      sum(
        company.supplierPayments.rows.filter((payment) => payment.supplier_id === supplier.id),
        (payment) => payment.amount,
      ),
  )

/** Brings a draft's goods into the branch and owes the supplier for them. */
export function receivePurchase(company: Company, purchase: Purchase, user_id: number | null, at?: string) {
  if (purchase.status !== 'draft') throw conflict('فاتورة الشراء معتمدة أو ملغية مسبقاً.')
  if (!purchase.items.length) throw invalid('أضف منتجاً واحداً على الأقل.')
  for (const item of purchase.items) optionOf(company.products.get(item.product_id), item.option)
  purchase.status = 'confirmed'
  const document = { kind: 'purchase', id: purchase.id }
  const description = `شراء ${purchase.invoice_no}`
  for (const item of purchase.items)
    moveStock(company, {
      product: company.products.get(item.product_id),
      option: item.option,
      branch_id: purchase.branch_id,
      change: item.quantity,
      type: 'purchase',
      description,
      user_id,
      document,
      at,
    })
  const booking = { description, branch_id: purchase.branch_id, source: { type: 'purchase', id: purchase.id }, at }
  company.books.post({ ...booking, debit: 'inventory', credit: 'payables', amount: purchaseTotal(purchase) })
  // The stock counts at its usual cost.
  const usual = sum(purchase.items, (item) => item.quantity * company.products.get(item.product_id).buy_price)
  revalueStock(company, exactly(usual - purchaseTotal(purchase)), booking)
}

type NewSupplierPayment = Omit<SupplierPayment, 'id' | 'created_at' | 'voucher_id'> & {
  voucher_id?: number
  at?: string
}

/** Pays a supplier out of an account. Refuses more than the account holds. */
export function paySupplier(company: Company, { at, ...payment }: NewSupplierPayment, branch_id: number) {
  const { treasury_account_id, amount } = payment
  if (amount <= 0) throw invalid('أدخل مبلغاً صحيحاً أكبر من صفر.')
  if (treasury_account_id === null) throw invalid('اختر الحساب المالي.')
  company.books.expectFunds(treasury_account_id, amount)
  const created_at = at ?? timestamp(company.now())
  const paid = company.supplierPayments.add({ voucher_id: null, ...payment, created_at })
  company.books.post({
    debit: 'payables',
    credit: { treasury: treasury_account_id },
    amount,
    description: `دفعة للمورد ${company.suppliers.get(payment.supplier_id).name}`,
    branch_id,
    source: { type: 'supplier_payment', id: paid.id },
    at: created_at,
  })
  return paid
}
