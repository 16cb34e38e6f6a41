import { expect, test } from 'vitest'
import type { OrderDetails } from '../../../api/kestav/orders'
import type { PaymentAccount } from '../../../api/kestav/pos'
import { listBankAccounts, pickBankAccount } from '../bankAccounts'
import { cartLinesOf } from './invoiceCart'
import { customerProblem } from './newCustomer'
import { reservedItems } from './useStockReservation'

const item = (id: number, more: Partial<OrderDetails['items'][number]>): OrderDetails['items'][number] => ({
  id,
  product_id: 5,
  name: 'شاحن',
  qty: 2,
  price: 1_000,
  total: null,
  ...more,
})

test('an order comes into the cart line by line, and is reserved product by product', () => {
  const lines = cartLinesOf([
    item(1, {}),
    item(2, { price: 900 }),
    item(3, { product_id: null }),
    item(4, { variant_color: 'أسود' }),
    item(5, { sale_mode: 'exchange' }),
  ])
  expect(lines.map(({ unitPrice, color, saleMode }) => [unitPrice, color, saleMode])).toEqual([
    [1_000, '', 'normal'],
    [900, '', 'normal'],
    [1_000, 'أسود', 'normal'],
    [1_000, '', 'exchange'],
  ])
  // The same product at two prices: changing one line must leave the other alone.
  expect(new Set(lines.map(({ key }) => key)).size).toBe(4)
  expect(reservedItems(lines)).toEqual([
    { product_id: 5, qty: 6 },
    { product_id: 5, qty: 2, variant_color: 'أسود' },
  ])
})

const customer = { name: 'مريم', phone: '0771 234 5678', phone2: '', city: 'البصرة', address: 'العشار' }
test.each([
  [{}, null],
  [{ name: ' ', phone: '' }, 'اسم الزبون مطلوب'],
  [{ phone: '0771' }, 'رقم الهاتف يجب أن يكون 11 رقم'],
  [{ phone2: '12' }, 'الرقم الآخر يجب أن يكون 11 رقم'],
  [{ city: '', address: '' }, 'اختر المحافظة'],
  [{ address: ' ' }, 'العنوان مطلوب'],
])('a new customer with %o: %s', (change, problem) => expect(customerProblem({ ...customer, ...change })).toBe(problem))

const bank = (id: number, branch_id: number | null, type = 'bank'): PaymentAccount => ({
  id,
  name: `حساب ${id}`,
  type,
  is_default: false,
  branch_id,
  branch_name: branch_id === null ? null : `فرع ${branch_id}`,
  label: '',
})

test("a branch sees its own bank accounts; without any, or without a branch, everybody's", () => {
  const accounts = [bank(2, 2), bank(1, 1), bank(3, 1, 'Cash'), bank(1, 1)]
  expect(listBankAccounts(accounts, 1)).toEqual([{ id: 1, name: 'حساب 1', branch: null }])
  const all = listBankAccounts(accounts, 9)
  expect(all.map(({ id, branch }) => [id, branch])).toEqual([
    [1, 'فرع 1'],
    [2, 'فرع 2'],
  ])
  expect([pickBankAccount(all, 2, 1), pickBankAccount(all, 8, 1), pickBankAccount(all, 8, 7)]).toEqual([2, 1, null])
  expect(pickBankAccount(all.slice(1), null, null)).toBe(2)
})
