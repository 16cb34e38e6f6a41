import { afterAll, beforeAll, expect, test } from 'vitest'
import { REPORT_SECTIONS } from '../../shared/reports'
import { businessDate } from './company/time'
import { groups } from './groups'
import { readSheet } from './output/sheetFile'
import { createDevServer, type DevServer } from './server'

let server: DevServer
let cookie: string
beforeAll(async () => {
  server = await createDevServer({ products: 130, orders: 200 })
  cookie = server.signIn()
  const { company } = server
  const [product] = company.products.rows.filter(({ options }) => options.length === 1)
  if (!product) throw new Error('every product comes in several forms')
  // Whoever opens a saved table must not run what somebody has named a product.
  product.name = '=1+1'

  const commands = '/api/finance/commands'
  const idempotency_key = () => crypto.randomUUID()
  const shift = { treasury_account_id: 1, opening_actual: 1_000, name: 'الصباح' }
  await post(commands, { operation: 'cash_shift.open', idempotency_key: idempotency_key(), ...shift })
  const treasury_counts = company.books.treasury.rows.map(({ id }) => ({ id, actual: 1_000, evidence: '' }))
  for (const name of ['الأولى', 'الثانية']) {
    const measured = { name, reason: 'نهاية الشهر', treasury_counts }
    await post(commands, { operation: 'control.measure', idempotency_key: idempotency_key(), ...measured })
  }
  const stock = '/api/v1/desktop/stock-operations/branch'
  const line = { product_id: product.id, variant_name: '', quantity: 1 }
  const places = { from_location: 'branch:1', to_location: 'branch:2' }
  await post(`${stock}/transfers`, { operation_id: idempotency_key(), reason: 'للمعرض', ...places, lines: [line] })
  const at = `location=branch:1&location_key=branch:1&ledger=branch&ledger_kind=branch&product_id=${product.id}`
  const { data } = await read(`/api/v1/desktop/stock-operations/item?${at}&variant_name=`)
  await post(`${stock}/writeoffs`, {
    operation_id: idempotency_key(),
    reason: 'كسر',
    location_key: 'branch:1',
    stock_revision: data.revision,
    business_date: businessDate(company.now()),
    ...line,
  })
})
afterAll(() => server.close())

const get = (path: string) => fetch(server.url + path, { headers: { cookie } })
const read = async (path: string) => JSON.parse(await (await get(path)).text())
async function post(path: string, body: object) {
  const reply = await fetch(server.url + path, { method: 'POST', headers: { cookie }, body: JSON.stringify(body) })
  expect(reply.status, await reply.text()).toBe(200)
}

/** What the parts of the papers' addresses may be. */
function valuesOf(name: string, pattern: string): (string | number)[] {
  if (name === 'ledger') return ['branch']
  if (name === 'section') return [...REPORT_SECTIONS]
  if (pattern === '[a-z-]+')
    return ['trial-balance', 'profit-loss', 'balance-sheet', 'cash-flow', 'customer-aging', 'instalments']
  // The end of somebody's service is printed once there is one.
  if (pattern) return pattern.split('|').filter((word) => word !== 'settlement')
  return [1]
}

function papers(): string[] {
  const keys = groups.flatMap((group) => Object.values(group).flatMap((routes) => Object.keys(routes)))
  const addresses = keys.filter((key) => /^GET .*(\/print|\/xlsx|\.xlsx|\/export|export\/content)/.test(key))
  const spread = (path: string): string[] => {
    const [part, name = '', pattern = ''] = /\{(\w+)(?::([^}]+))?\}/.exec(path) ?? []
    return part ? valuesOf(name, pattern).flatMap((value) => spread(path.replace(part, String(value)))) : [path]
  }
  return addresses.flatMap((key) => spread(key.replace('GET ', '')))
}

/** The cells of a page, a spreadsheet or a CSV file. */
async function cellsOf(reply: Response): Promise<string[]> {
  const type = reply.headers.get('content-type') ?? ''
  const data = new Uint8Array(await reply.arrayBuffer())
  if (type.includes('spreadsheetml')) return readSheet({ field: '', name: '', type, data }).flat()
  const text = new TextDecoder().decode(data)
  if (type.includes('html')) {
    expect(text).toContain('onclick="print()"')
    expect(text).toContain('طُبع في')
    return text.replace(/<style>.*?<\/style>/s, '').split(/<[^>]*>/)
  }
  const { data: answer, ...bare } = JSON.parse(text)
  const { content } = answer ?? bare
  expect(content).not.toMatch(/(^|[,\n])"=/)
  return readSheet({ field: '', name: '', type: 'text/csv', data: new TextEncoder().encode(content) }).flat()
}

test('every paper is there, in Arabic, by the company’s clock, and can be printed', async () => {
  const queries = {
    'print-invoices': '?ids=48100',
    'compare/print': '?start=1&end=2',
    'reports/statement': '?person_id=1',
  }
  const [receipt] = (await read('/api/v1/desktop/shipping-center/receipts')).rows
  const found = papers()
  expect(found.length).toBeGreaterThan(50)
  for (const path of found) {
    const query = Object.entries(queries).find(([part]) => path.includes(part))?.[1] ?? ''
    const reply = await get(path.replace('receipts/1/', `receipts/${receipt.id}/`) + query)
    expect(reply.status, path).toBe(200)
    const cells = await cellsOf(reply)
    expect(cells.join('').length, path).toBeGreaterThan(20)
    expect(
      cells.filter((cell) => /^[a-z_]+$|^(undefined|null|NaN)|\d\dT\d\d:/.test(cell)),
      path,
    ).toEqual([])
  }
})

test('a supplier’s statement comes to his balance, and a stocktaking’s table to what was counted', async () => {
  const { suppliers, supplierPayments } = server.company
  const supplier = suppliers.get(supplierPayments.get(1).supplier_id)
  const statement = await cellsOf(await get(`/suppliers/statement/print/${supplier.id}`))
  const account = await read(`/suppliers/api/${supplier.id}`)
  expect(statement).toContain('دفعة مصرفية')
  expect(statement).toContain(`${account.supplier.remaining.toLocaleString('en-US')} د.ع`)

  const { data } = await read('/api/v1/desktop/inventory-audits/1')
  const sheet = await cellsOf(await get('/api/v1/desktop/inventory-audits/1/xlsx'))
  const count = (word: string) => sheet.filter((cell) => cell === word).length
  expect([count('نقص'), count('غير مجرود')]).toEqual([data.stats.shortage, data.stats.uncounted])
})
