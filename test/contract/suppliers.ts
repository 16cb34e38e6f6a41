import { expect } from 'vitest'
import { quantityOf } from '../../dev/server/company/products'
import { supplierBalance } from '../../dev/server/company/purchasing'
import { type SupplierListRequest, suppliers } from '../../src/api/kestav/suppliers'
import type { Contract } from './world'

const everybody: SupplierListRequest = { tab: 'all', search: '', page: 1, pageSize: 50, sort: 'balance' }
const newSupplier = { name: 'شركة الضفاف', phone: '07700000009', phone2: '', address: 'بغداد' }
const payment = { treasury_account_id: 1, payment_date: '2026-01-05', document_number: '', note: '' }

export const suppliersContract: Contract<typeof suppliers> = {
  async saleProducts({ company }) {
    const { id, sku } = company.products.get(4)
    expect(await suppliers.saleProducts(` ${sku} `)).toMatchObject([{ id }])
  },

  async sell({ company }) {
    const { id } = await suppliers.save({ ...newSupplier, opening_balance: 10_000 })
    const product = company.products.get(1)
    const before = quantityOf(product, 1)
    const sold = await suppliers.sell(id, [{ product_id: 1, qty: 2, price: 7_000 }], '')
    expect(sold).toMatchObject({ grand_total: 14_000, remaining: -4_000, supplier_receivable: 4_000 })
    expect(quantityOf(product, 1)).toBe(before - 2)
    expect(await suppliers.details(id)).toMatchObject({
      sales: [{ id: sold.sale_id }],
      payments: [{ payment_method: 'offset', amount: 14_000 }],
    })
    const tooMany = suppliers.sell(id, [{ product_id: 1, qty: 100_000, price: 1 }], '')
    await expect(tooMany).rejects.toMatchObject({ kind: 'conflict' })
  },

  async list() {
    const { rows, counts, summary } = await suppliers.list(everybody)
    expect(counts.all).toBe(rows.length)
    expect(summary.payable).toBe(rows.reduce((sum, row) => sum + Math.max(0, row.remaining), 0))
    const debts = await suppliers.list({ ...everybody, tab: 'debt', minBalance: 1_000 })
    for (const row of debts.rows) expect(row.remaining).toBeGreaterThanOrEqual(1_000)
  },

  async details({ company }) {
    const supplier = company.suppliers.get(1)
    expect((await suppliers.details(1)).supplier.remaining).toBe(supplierBalance(company, supplier))
  },

  async save() {
    const { id } = await suppliers.save({ ...newSupplier, opening_balance: -5_000 })
    await suppliers.save({ ...newSupplier, name: 'شركة الضفاف الجديدة' }, id)
    expect((await suppliers.details(id)).supplier).toMatchObject({ name: 'شركة الضفاف الجديدة', remaining: -5_000 })
    await expect(suppliers.save({ ...newSupplier, name: ' ' })).rejects.toMatchObject({ kind: 'validation' })
  },

  async pay({ company }) {
    const { id } = await suppliers.save({ ...newSupplier, opening_balance: 10_000 })
    const cash = company.books.balance({ treasury: 1 })
    await suppliers.pay(id, { ...payment, amount: 4_000 })
    expect((await suppliers.details(id)).supplier.remaining).toBe(6_000)
    expect(company.books.balance({ treasury: 1 })).toBe(cash - 4_000)
    await expect(suppliers.pay(id, { ...payment, amount: 6_001 })).rejects.toMatchObject({ kind: 'conflict' })
  },

  async openAccount({ pages }) {
    await suppliers.openAccount(3)
    expect(pages[0]?.path).toBe('/suppliers/3')
  },

  async printStatement({ company, pages }) {
    await suppliers.printStatement(3)
    expect(pages[0]?.text).toContain(company.suppliers.get(3).name)
  },
}
