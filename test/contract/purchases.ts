import { expect } from 'vitest'
import { quantityOf } from '../../dev/server/company/products'
import { type PurchaseInvoiceInput, purchases } from '../../src/api/kestav/purchases'
import type { Contract } from './world'

const invoice = (changes: Partial<PurchaseInvoiceInput> = {}): PurchaseInvoiceInput => ({
  supplierId: 1,
  purchaseDate: '2026-01-05',
  mode: 'credit',
  confirm: true,
  supplierInvoiceNo: '',
  notes: '',
  discount: 500,
  shippingExtra: 1_000,
  lines: [{ product_id: 1, quantity: 10, unit_cost_before_discount: 1_000, discount_value: 100 }],
  payments: [],
  ...changes,
})
const allPurchases = { tab: 'all', page: 1, pageSize: 50 } as const

export const purchasesContract: Contract<typeof purchases> = {
  async details({ company }) {
    const { id } = await purchases.details(company.purchases.rows[0]?.id ?? 0)
    expect(id).toBe(company.purchases.rows[0]?.id)
  },

  async list() {
    const { rows, counts, total } = await purchases.list(allPurchases)
    expect(counts.all).toBe(total)
    const drafts = await purchases.list({ ...allPurchases, tab: 'draft' })
    expect(drafts.total).toBe(counts.draft)
    const ofSupplier = await purchases.list({ ...allPurchases, supplierId: rows[0]?.supplier_id ?? 0 })
    expect(new Set(ofSupplier.rows.map((row) => row.supplier_id)).size).toBe(1)
  },

  async searchProducts({ company }) {
    const { name, sku } = company.products.get(4)
    expect(await purchases.searchProducts(sku)).toMatchObject([{ id: 4, name }])
  },

  async create({ company }) {
    const product = company.products.get(1)
    const { name } = company.products.get(1).options[0] ?? {}
    const lines = invoice().lines.map((line) => ({ ...line, color: name }))
    const before = quantityOf(product, 1)
    const draft = await purchases.create(invoice({ confirm: false, lines }))
    expect(quantityOf(product, 1)).toBe(before)
    expect(await purchases.details(draft.purchase_id)).toMatchObject({ tab: 'draft', grand_total: 9_500 })

    const paid = [{ amount: 4_000, payment_method: 'cash' }]
    const bought = await purchases.create(invoice({ lines, payments: paid }))
    expect(quantityOf(product, 1)).toBe(before + 10)
    expect(await purchases.details(bought.purchase_id)).toMatchObject({ tab: 'unpaid', remaining_total: 5_500 })

    const cash = company.books.balance({ treasury: 1 })
    await purchases.create(invoice({ lines, mode: 'cash' }))
    expect(company.books.balance({ treasury: 1 })).toBe(cash - 9_500)
    const dear = invoice({ mode: 'cash', lines: lines.map((line) => ({ ...line, quantity: 10_000_000 })) })
    await expect(purchases.create(dear)).rejects.toMatchObject({ kind: 'conflict' })
  },

  async quickCreateSupplier() {
    const supplier = { name: 'مكتب الرافد', phone: '07701112223' }
    expect(await purchases.quickCreateSupplier(supplier)).toMatchObject({ name: 'مكتب الرافد' })
    await expect(purchases.quickCreateSupplier(supplier)).rejects.toMatchObject({ kind: 'conflict' })
  },

  async cancel({ company }) {
    const product = company.products.get(1)
    const before = quantityOf(product, 1)
    const { purchase_id } = await purchases.create(invoice())
    await purchases.cancel(purchase_id)
    expect(quantityOf(product, 1)).toBe(before)
    expect(await purchases.details(purchase_id)).toMatchObject({ tab: 'cancelled' })
    await expect(purchases.cancel(purchase_id)).rejects.toMatchObject({ kind: 'conflict' })
  },

  async print({ company, pages }) {
    const { id, invoice_no } = company.purchases.get(1)
    await purchases.print(id)
    expect(pages[0]?.text).toContain(invoice_no)
  },

  async openEditor({ pages }) {
    await purchases.openEditor(1)
    expect(pages[0]?.path).toBe('/purchases/edit/1')
  },
}
