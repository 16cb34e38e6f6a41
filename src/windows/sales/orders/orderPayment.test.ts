import { expect, test } from 'vitest'
import type { PaymentAccount } from '../../../api/kestav/pos'
import {
  type AllocationLine,
  amountDue,
  defaultStockBranch,
  deliveredItems,
  followFrame,
  mergeAllocations,
  splitLine,
  validateOrderPayment,
} from './orderPayment'

const account = (id: number, type: string, is_default = false): PaymentAccount => ({
  id,
  type,
  is_default,
  name: `${type} ${id}`,
  branch_id: 1,
  label: '',
})
const bank = account(1, 'bank')
const box = account(2, 'cash')
const mainBox = account(3, 'cash', true)
const line = (accountId: number | null, amount: number): AllocationLine => ({ key: 0, accountId, amount })

test.each([
  ['partly paid', 900, 300, 'جزئي', 600],
  ['not marked as partly paid', 900, 300, 'غير مسدد', 900],
  ['paid', 900, 0, ' مسدد ', 0],
  ['returned', 900, 300, 'راجعة', 0],
  ['overpaid', 900, 1_200, 'جزئي', 0],
])('an order %s', (_name, total, paid, word, due) => expect(amountDue(total, paid, word)).toBe(due))

test.each([
  ['already taken from the stock', { branch_id: 1, stock_is_deducted: true }, 2, 1],
  ['scheduled', { branch_id: 1 }, 2, 2],
  ['without a schedule', { branch_id: 1 }, null, 1],
  ['of no branch', {}, null, 7],
])('the stock branch of an order %s', (_name, order, scheduledBranchId, branch) => {
  expect(defaultStockBranch(order, { branches: [{ id: 7, name: '' }], scheduledBranchId })).toBe(branch)
})

test('a payment starts in the main cash box, and is divided with a bank account first', () => {
  const accounts = [box, bank, mainBox]
  const [first] = followFrame([], { accounts: [], required: 0 }, { accounts, required: 600 })
  expect(first).toMatchObject({ accountId: mainBox.id, amount: 600 })
  expect(splitLine([line(mainBox.id, 200)], accounts, 600)).toMatchObject({ accountId: bank.id, amount: 400 })
  expect(splitLine([line(mainBox.id, 200), line(bank.id, 0)], accounts, 100)).toMatchObject({
    accountId: box.id,
    amount: 0,
  })
})

const divided = [line(box.id, 300), line(bank.id, 200)]
const unfinished = [...divided, line(null, 0)]
test.each([
  { name: 'one line, another amount', lines: [line(box.id, 500)], required: 600, becomes: [line(box.id, 600)] },
  { name: 'a division, another amount', lines: divided, required: 600, becomes: divided },
  {
    name: 'a division with an account still to choose, another amount',
    lines: unfinished,
    required: 600,
    becomes: unfinished,
  },
  {
    name: 'the same, one more account on offer',
    lines: unfinished,
    accounts: [box, bank, mainBox],
    becomes: unfinished,
  },
  {
    name: 'a division over accounts of another branch',
    lines: divided,
    accounts: [account(9, 'bank')],
    becomes: [line(9, 500)],
  },
  { name: 'no account is left', lines: divided, accounts: [], becomes: [] },
])('a payment follows its frame: $name', ({ lines, accounts = [box, bank], required = 500, becomes }) => {
  expect(followFrame(lines, { accounts: [box, bank], required: 500 }, { accounts, required })).toEqual(becomes)
})

test('the server gets each account once', () => {
  const lines = [line(2, 400), line(1, 50), line(null, 9), line(2, 200), line(3, 0)]
  expect(mergeAllocations(lines)).toEqual([
    { treasury_account_id: 2, amount: 600 },
    { treasury_account_id: 1, amount: 50 },
  ])
})

test.each([
  [{ due: 0 }, 'هذا الطلب مسدد بالكامل.'],
  [{ amount: 0 }, 'أدخل مبلغ التسديد الجزئي.'],
  [{ amount: 601 }, 'مبلغ التسديد الجزئي يتجاوز المستحق.'],
  [{ lines: [] }, 'اختر طريقة استلام المبلغ.'],
  [{ lines: Array(9).fill(line(1, 1)) }, 'الحد الأعلى 8 دفعات.'],
  [{ lines: [line(null, 250)] }, 'اختر الحساب لكل دفعة.'],
  [{ lines: [line(1, 250), line(2, 0)] }, 'كل دفعة تحتاج مبلغاً أكبر من صفر.'],
  [{ lines: [line(1, 249)] }, 'مجموع الدفعات أقل من المبلغ المطلوب.'],
  [{ mode: 'full' as const }, 'مجموع الدفعات أقل من المبلغ المطلوب.'],
  [{ lines: [line(1, 251)] }, 'مجموع الدفعات أكبر من المبلغ المطلوب.'],
  [{}, null],
])('%o: %s', (change, message) => {
  const form = { mode: 'partial' as const, amount: 250, deliveryFee: 0, due: 600, lines: [line(1, 250)] }
  expect(validateOrderPayment({ ...form, ...change })).toBe(message)
})

test('a delivery fee is asked for what is delivered', () => {
  const item = { id: 1, name: '', price: 1 }
  const items = [
    { ...item, product_id: 5, qty: 2.4, total: 100 },
    { ...item, product_id: 6, qty: 0, total: null },
    { ...item, product_id: 7, qty: 1, total: -5 },
    { ...item, product_id: null, qty: 1, total: 5 },
  ]
  expect(deliveredItems(items)).toEqual([
    { product_id: 5, qty: 2 },
    { product_id: 6, qty: 1 },
  ])
})
