/*
 * Checks what the server modules send, and in a few cases how they read the answer. A fake host
 * takes the place of the real one, gives a fixed answer and records the requests and forms it
 * receives, which the tests then compare. The large table covers the rules for empty, zero and
 * unset values across the modules; the tests after it cover HR commands, file types, product
 * forms, delivery fees and the tab of a purchase.
 */
import { afterEach, expect, test, vi } from 'vitest'
import type { JsonValue, KestavRequest } from '../../../shared/ipc'
import { fakeHost, success } from '../fakeHost'
import { hr } from './hr'
import { inventoryActivity } from './inventoryActivity'
import { inventoryAudit } from './inventoryAudit'
import { orders } from './orders'
import { pos } from './pos'
import { pricing } from './pricing'
import { type NewProductFields, products } from './products'
import { purchases } from './purchases'
import { recommendations } from './recommendations'
import { reports } from './reports'
import { shipping } from './shipping'
import { stockOperations } from './stockOperations'
import { stockStorageApi } from './stockStorage'
import { suppliers } from './suppliers'

// Puts back any global replaced through vitest, so that nothing stubbed in one test reaches the
// next.
afterEach(() => vi.unstubAllGlobals())

/**
 * The amount is 250, so the null expected as paid_amount cannot have come from the input. The
 * empty allocations are likewise expected as null.
 */
const payment = { orderId: 4, mode: 'full' as const, amount: 250, deliveryFee: 0, branchId: null, allocations: [] }
/**
 * Incomplete by itself: the case that uses it adds the lines and the branch.
 */
const sale = { customerId: 1, discountAmount: 0, submissionToken: 't', orderId: null }
const line = { product_id: 7, qty: 1, price: 5 }
/**
 * Has dates although its period is a named one, so the cases can show that they are dropped, and
 * that they appear once the period is replaced by custom.
 */
const month = { period: 'this_month' as const, dateFrom: '2026-01-01', dateTo: '2026-01-02' }
/**
 * The branch is text here. Two cases use this same object and expect it once as "3" and once as
 * the number 3.
 */
const activity = { page: 1, pageSize: 25, search: '', branch: '3', direction: '' as const, from: '', to: '' }

// The reply does not fit any of these operations; only what they send matters here.
test.each<{ rule: string; call: () => Promise<unknown>; sent: Partial<KestavRequest> }>([
  {
    rule: 'an order list without a wish for its order, blank search, amount 0',
    // The minimum of 0 must survive while the blank search and the empty city list vanish. A plain
    // test for truthy values would lose the 0.
    call: () => orders.list({ tab: 'all', page: 1, pageSize: 1, search: '  ', cities: [], amountMin: 0 }),
    sent: {
      query: { amount_min: 0, page_type: 'all', page: 1, page_size: 1, sort_field: 'date', sort_dir: 'desc' },
    },
  },
  {
    rule: 'a full payment says null, whatever was typed',
    call: () => orders.pay(payment),
    sent: {
      body: {
        id: 4,
        payment: 'مسدد',
        paid_amount: null,
        delivery_fee: 0,
        branch_id: null,
        payment_allocations: null,
      },
    },
  },
  { rule: 'a cancel has an empty body', call: () => orders.cancel(3), sent: { body: {} } },
  { rule: 'no branch', call: () => pos.searchCustomers(' علي', 0), sent: { query: { q: ' علي' } } },
  {
    rule: 'a blank second phone is left out',
    // The spaces around the name go, and a second phone of only a space is left out, but the empty
    // address is still sent.
    call: () => pos.addCustomer({ name: ' ع ', phone: '1', phone2: ' ', city: 'بغداد', address: '' }),
    sent: { body: { name: 'ع', phone: '1', city: 'بغداد', address: '' } },
  },
  {
    rule: 'the two storage fields travel together or not at all',
    // The first line has no storage field and must stay without one. The second has just the
    // automatic flag and gains a location id of null, while its empty color disappears. Branch 0
    // does not show up in the body.
    call: () =>
      pos.createOrder({ ...sale, lines: [line, { ...line, color: '', storage_automatic: true }], branchId: 0 }),
    sent: {
      timeoutMs: 30_000,
      body: {
        customer_id: 1,
        items: [line, { ...line, storage_automatic: true, storage_location_id: null }],
        discount_amount: 0,
        submission_token: 't',
        order_id: null,
      },
    },
  },
  {
    rule: 'an empty search of suppliers is sent',
    // No minimum balance is passed in, yet 0 is expected in the query.
    call: () => suppliers.list({ tab: 'all', search: '', page: 1, pageSize: 25, sort: 'name' }),
    sent: { query: { tab: 'all', search: '', page: 1, page_size: 25, sort: 'name', min_balance: 0 } },
  },
  {
    rule: 'the list names the branch as text',
    call: () => inventoryActivity.list(activity),
    sent: { query: { page: 1, page_size: 25, branch_id: '3' } },
  },
  {
    rule: 'the export names it as a number',
    call: () => inventoryActivity.export(activity),
    sent: { query: { branch_id: 3 } },
  },
  {
    rule: 'the reorder filter is a digit',
    call: () => stockOperations.stocks('branch', 'branch:1', ''),
    sent: { query: { kind: 'branch', location: 'branch:1', q: '', page: 1, page_size: 25, reorder: '0' } },
  },
  {
    rule: 'the main place has no id',
    call: () => stockStorageApi.item(1, 2, '', null),
    sent: { query: { branch_id: 1, product_id: 2, variant_name: '' } },
  },
  {
    rule: 'all audits',
    call: () => inventoryAudit.sessions(),
    sent: { query: { page: 1, status: '', page_size: 25 } },
  },
  {
    rule: 'manifests of every carrier',
    // The blank search is trimmed to an empty text but still sent, unlike in the order list, where
    // it is dropped.
    call: () => shipping.manifests({ state: 'all', kind: '', search: ' ' }),
    sent: { query: { state: 'all', kind: '', search: '', carrier_id: '' } },
  },
  {
    rule: 'all receipts',
    call: () => shipping.receipts(),
    sent: { query: { party_type: '', party_id: '', search: '' } },
  },
  {
    rule: 'a settlement without an account, not spread by hand',
    call: () => shipping.approve(4, { received_amount: 0, payment_method: 'cash' }),
    sent: { body: { received_amount: 0, payment_method: 'cash', treasury_account_id: '' }, timeoutMs: 60_000 },
  },
  {
    rule: 'a named period carries no dates, and an unset option is not sent',
    // Branch 0, the empty by and page 0 all have to vanish, which leaves the period, the search
    // and the page size.
    call: () => reports.section('sales', { ...month, branchId: 0 }, { by: '', search: 'x', page: 0, pageSize: 50 }),
    sent: { query: { period: 'this_month', search: 'x', page_size: 50 } },
  },
  {
    rule: 'a period of its own does',
    call: () => reports.dashboard({ ...month, period: 'custom', employeeId: 3 }, 'day'),
    sent: { query: { period: 'custom', date_from: '2026-01-01', date_to: '2026-01-02', employee_id: 3, grain: 'day' } },
  },
  {
    rule: 'relations name their product as text',
    call: () => recommendations.relations(7),
    sent: { query: { product_id: '7' } },
  },
])('$rule', async ({ call, sent }) => {
  // Null is a well-formed answer that no schema of these cases accepts, so one host can serve the
  // whole table without a fitting reply for each operation.
  const host = fakeHost({ answer: success(null) })
  // Waiting for the rejection also ensures that the request has been recorded before it is
  // compared. The kind shows that the call failed on the reply and not before sending.
  await expect(call()).rejects.toMatchObject({ kind: 'invalid_response' })
  // Matching against a list of one also proves that exactly one request went out. Keys not named
  // in sent are ignored at this point.
  expect(host.requests).toMatchObject([sent])
  // A stricter second look at query and body: an extra key with a value fails here, though it
  // would pass the loose match above. Keys that are undefined still count as absent.
  for (const part of ['query', 'body'] as const) if (sent[part]) expect(host.requests[0]?.[part]).toEqual(sent[part])
})

test('an HR command that is no JSON is not sent', async () => {
  const host = fakeHost({ answer: success({ success: true, id: 1 }) })
  // Each command gets a fresh random id, and the payload is spread last so that a case can add its
  // own value.
  const command = (payload: object) => hr.command('leave.request', { person_id: 2, ...payload }, crypto.randomUUID())
  // JSON would silently drop an undefined value and turn NaN into null, so the server would
  // receive something other than what was meant. Both must be refused instead.
  await expect(command({ reason: undefined })).rejects.toThrow()
  await expect(command({ days: Number.NaN })).rejects.toThrow()
  // Has to come before the valid command below, which does reach the host.
  expect(host.requests).toEqual([])
  // An empty text is proper JSON and must pass. As nothing was sent before, it is the first
  // recorded request.
  await command({ reason: '' })
  expect(host.requests[0]).toMatchObject({ path: '/hr/api/commands', timeoutMs: 30_000 })
})

test('a price list is a spreadsheet by its name, else CSV', async () => {
  const host = fakeHost({ answer: success(null) })
  // The result does not matter here, so a failure on the null answer is swallowed; without the
  // catch it would end the test before the forms are compared. The upper-case ending shows that
  // case is ignored.
  for (const name of ['a.XLSX', 'b.txt']) await pricing.fromFile({ name, data: new Uint8Array(1) }, '').catch(() => {})
  // Compares only the part of the type before the slash: application for the spreadsheet, text for
  // everything else.
  expect(host.forms.map((form) => form.file?.type.split('/')[0])).toEqual(['application', 'text'])
})

/**
 * Inactive and with an opening stock of 3, so that creating it produces both the not_for_sale and
 * the opening_stock field.
 */
const shirt: NewProductFields = {
  name: 'قميص',
  sku: '',
  barcode: '',
  buy_price: 1,
  sale_price: 2,
  exchange_sale_price: 0,
  pos_visible: true,
  store_visible: false,
  low_stock_threshold: 5,
  category: '',
  brand: '',
  unit: '',
  description: '',
  active: false,
  opening_stock: 3,
}
const upload = { name: 'a.png', type: 'image/png' as const, data: new Uint8Array(1) }

test('product forms: a new product is not for sale, a changed one is inactive', async () => {
  const host = fakeHost({ answer: success({ success: true, product_id: 1 }) })
  // The removal stands between two uploads, so the numbering of the file fields can be seen to
  // skip it.
  await products.create({ ...shirt, colors: [{ name: 'أسود', qty: 3 }] }, undefined, [
    { name: 'أسود', upload },
    { name: 'أبيض', remove: true },
    { name: 'أزرق', upload },
  ])
  await products.update(1, { active: false, store_visible: true }, upload)
  // The forms are recorded in the order of the calls, and create was awaited before update
  // started.
  const [created, updated] = host.forms
  // The last six fields, from opening_stock to the image list. Comparing them as a list fixes
  // their order as well as their values.
  expect(created?.fields.slice(-6)).toEqual([
    ['opening_stock', '3'],
    ['not_for_sale', '1'],
    ['has_colors', '1'],
    ['color_name[]', 'أسود'],
    ['color_qty[]', '3'],
    [
      'color_images',
      '[{"name":"أسود","field":"color_image_0"},{"name":"أبيض","remove":true},{"name":"أزرق","field":"color_image_2"}]',
    ],
  ])
  expect(created?.fields.map(([name]) => name)).not.toContain('active')
  // There is no color_image_1, since that position belongs to the removal. These names must equal
  // the ones in the JSON above.
  expect(created?.files?.map(({ field }) => field)).toEqual(['color_image_0', 'color_image_2'])
  // Compares the whole list, so it also proves that unchanged fields and an empty color_images are
  // not sent. The order is that of the keys passed to update.
  expect(updated?.fields).toEqual([
    ['active', '0'],
    ['store_visible', '1'],
  ])
  expect(updated?.file?.field).toBe('product_image')
})

// A fee of 12.5 is rounded to 13, a negative one reads as 0, and an answer that is not ok gives 0
// even though it names a fee of 9.
test.each([
  { reply: { ok: true, fee: 12.5 }, fee: 13 },
  { reply: { ok: true, fee: -4 }, fee: 0 },
  { reply: { ok: false, fee: 9 }, fee: 0 },
])('a quoted fee $reply reads $fee', async ({ reply, fee }) => {
  fakeHost({ answer: success(reply) })
  expect(await orders.quoteDeliveryFee('بغداد', [])).toBe(fee)
})

// The rows pair status and rest so that each branch of the rule is met. The cancelled one still
// has 5 to pay, which shows that the status wins over the money.
test.each([
  { status: 'draft_editing', remaining: 0, tab: 'draft' },
  { status: 'confirmed', remaining: 0, tab: 'confirmed' },
  { status: 'confirmed', remaining: 5, tab: 'unpaid' },
  { status: 'cancelled', remaining: 5, tab: 'cancelled' },
])('a $status purchase with $remaining left stands under $tab', async ({ status, remaining, tab }) => {
  const texts = { invoice_no: '', date: '', supplier: '', supplier_invoice_no: '', notes: '', purchase_mode: '' }
  const numbers = { id: 1, item_count: 0, grand_total: 5, paid_total: 0, remaining_total: remaining }
  // Holds all that the invoice schema requires but neither tab nor first_product, because those
  // must come from the transform. A null supplier and empty lists are valid.
  const invoice: JsonValue = { ...texts, ...numbers, supplier_id: null, status, items: [], payments: [] }
  fakeHost({ answer: success(invoice) })
  // With no items there is no first product, so the name falls back to an empty text instead of
  // being undefined.
  expect(await purchases.details(1)).toMatchObject({ tab, first_product: '' })
})
