import { createHash } from 'node:crypto'
import https from 'node:https'
import { buffer } from 'node:stream/consumers'
import { afterEach, beforeEach, describe, expect, test } from 'vitest'
import { DAY_MS } from '../../shared/baghdadTime'
import type { Company } from './company/company'
import { search, slice } from './company/lists'
import { quantityOf } from './company/products'
import { receivePurchase } from './company/purchasing'
import { endOrder, owedOn, payOrder, sell } from './company/sales'
import { createCompany } from './company/seed'
import { debtsOf } from './customers/customers'
import { differences } from './finance/figures'
import { CommandKeys } from './http/revisions'
import { createDevServer, type DevServer, type Fault } from './server'

describe('the sample company', () => {
  test('has the same past in every run, and books that agree with its records', () => {
    const company = createCompany()
    const again = createCompany()
    expect(company.orders.rows.at(-1)?.id).toBe(48_216)
    expect(again.customers.rows).toHaveLength(company.customers.rows.length)
    const read = ({ orders, customers }: Company) =>
      orders.rows.map((order) => [order.id, customers.get(order.customer_id).name, order.status, order.items])
    expect(read(again)).toEqual(read(company))
    expect(differences(company)).toEqual({})
  })

  // It only computes: how long a crowded machine takes says nothing.
  test('can be made on any day of the year', { timeout: 600_000 }, () => {
    const first = Date.now()
    for (let day = 0; day < 400; day++) {
      const now = () => new Date(first + day * DAY_MS)
      expect(differences(createCompany({ products: 40, orders: 30, now })), now().toISOString()).toEqual({})
    }
  })

  test('stays consistent through a sale, a payment and a return', () => {
    const company = createCompany({ products: 40, orders: 30 })
    const product = company.products.get(1)
    const before = quantityOf(product, 1)
    const line = { product_id: 1, option: product.options[0]?.name, quantity: 2, price: 10_000 }
    const order = sell(company, { customer_id: 1, branch_id: 1, user_id: 1, items: [line] })
    expect(quantityOf(product, 1)).toBe(before - 2)
    payOrder(company, order, [{ treasury_account_id: 1, amount: 5_000 }], { user_id: 1 })
    expect(owedOn(order)).toBe(15_000)
    expect(differences(company)).toEqual({})
    const overdue = () => debtsOf(company)(1).overdue
    const overdueBefore = overdue()
    const instalment = { id: company.nextInstalmentId(), number: 1, date: '2020-01-31', total: 15_000, paid: 0 }
    const plan = { customer_id: 1, branch_id: 1, invoice_id: order.id, reference: '', created_at: order.created_at }
    company.plans.add({ ...plan, installments: [instalment], history: [] })
    expect(overdue()).toBe(overdueBefore + 15_000)
    endOrder(company, order, 'راجع', { user_id: 1 })
    expect(overdue()).toBe(overdueBefore)
    expect(quantityOf(product, 1)).toBe(before)
    expect(differences(company)).toEqual({})
    // Bought dearer than usual, and with freight.
    const items = [{ ...line, option: line.option ?? '', unit_cost: product.buy_price + 2_250 }]
    const purchase = company.purchases.add({
      ...(company.purchases.get(1) ?? {}),
      items,
      status: 'draft',
      shipping: 500,
    })
    receivePurchase(company, purchase, 1)
    expect(differences(company)).toEqual({})
    const locked = sell(company, { customer_id: 1, branch_id: 1, user_id: 1, items: [{ ...line, quantity: 9_999 }] })
    expect(locked.is_stock_locked).toBe(true)
    expect(differences(company)).toEqual({})
  })
})

describe('requests', () => {
  let server: DevServer
  beforeEach(async () => {
    server = await createDevServer({ products: 20, orders: 20 })
  })
  afterEach(() => server.close())

  const session = '/api/v1/desktop/auth/session'
  const preferences = '/api/v1/desktop/display-preferences'
  const get = (path: string, cookie: string) => fetch(server.url + path, { headers: { cookie }, redirect: 'manual' })
  const post = (path: string, body: unknown, cookie = '') =>
    fetch(server.url + path, { method: 'POST', body: JSON.stringify(body), headers: { cookie }, redirect: 'manual' })

  test('a user signs in, works and signs out', async () => {
    const login = { tenant_slug: 'alrafidain', username: 'ali.h', password: server.company.password }
    const wrong = await post('/api/v1/desktop/auth/login', { ...login, password: '1234' })
    expect([wrong.status, await wrong.json()]).toMatchObject([401, { code: 'invalid_credentials' }])
    expect((await post('/api/v1/desktop/auth/login', { ...login, username: 'sara.t' })).status).toBe(403)

    const cookie = (await post('/api/v1/desktop/auth/login', login)).headers.get('set-cookie')?.split(';')[0] ?? ''
    expect(await (await get(session, cookie)).json()).toMatchObject({ ok: true, session: { branch: { id: 1 } } })
    expect((await post(preferences, { time_format: '24' }, cookie)).status).toBe(403)
    await post('/api/v1/desktop/auth/logout', undefined, cookie)
    expect((await get(session, cookie)).headers.get('location')).toBe('/login')
  })

  test.each<{ name: string; fault: Fault; status: number | 'cut'; applied: boolean }>([
    { name: 'fails before applying', fault: { before: 503 }, status: 503, applied: false },
    { name: 'cut before applying', fault: { before: 'drop' }, status: 'cut', applied: false },
    { name: 'applies, then fails', fault: { after: 502 }, status: 502, applied: true },
    { name: 'applies, then is cut', fault: { after: 'drop' }, status: 'cut', applied: true },
    { name: 'other answer', fault: { answer: { status: 409, body: {} } }, status: 409, applied: false },
    { name: 'ended session', fault: { session: 'ended' }, status: 302, applied: false },
  ])('a write that $name', async ({ fault, status, applied }) => {
    const cookie = server.signIn()
    server.next(`POST ${preferences}`, fault)
    expect((await get(preferences, cookie)).status).toBe(200)
    const answer = post(preferences, { time_format: '24' }, cookie)
    expect(await answer.then((reply) => reply.status).catch(() => 'cut')).toBe(status)
    expect(server.company.settings.timeFormat).toBe(applied ? '24' : '12')
    expect((await post(preferences, { time_format: '24' }, cookie)).status).toBe(200)
    expect(server.received(`POST ${preferences}`).map((request) => request.body)).toEqual([
      { time_format: '24' },
      { time_format: '24' },
    ])
  })

  test('a fault of reads holds until the test lets go', async () => {
    const cookie = server.signIn()
    const status = async () => (await get(preferences, cookie)).status
    const letGo = server.eachRead(preferences, { before: 503 })
    expect([await status(), await status()]).toEqual([503, 503])
    expect((await post(preferences, { time_format: '24' }, cookie)).status).toBe(200)
    letGo()
    expect(await status()).toBe(200)

    let release = () => {}
    const wait = new Promise<void>((resolve) => {
      release = resolve
    })
    server.eachRead(preferences, { wait, answer: { status: 409 } })
    const held = status()
    await expect.poll(() => server.received(`GET ${preferences}`).length).toBe(4)
    release()
    expect(await held).toBe(409)
    expect(await status()).toBe(200)
  })

  test('the log names who took a payment, and a branch pays its suppliers from its own cash box', async () => {
    const { company } = server
    const there = company.products.rows.find((product) => product.options.length === 1 && quantityOf(product, 2) > 0)
    const items = [{ product_id: there?.id ?? 0, quantity: 1, price: 10_000 }]
    const order = sell(company, { customer_id: 1, branch_id: 2, user_id: 2, items })
    payOrder(company, order, [{ treasury_account_id: 2, amount: 5_000 }], { user_id: 5 })
    const cookie = company.sessions.start(1, 2)
    const { rows } = JSON.parse(await (await get('/api/v1/desktop/workspace/activity', cookie)).text())
    const actors = Object.fromEntries(
      rows
        .filter(({ target }: { target: { entityId: number } }) => target.entityId === order.id)
        .map(({ title, actor }: { title: string; actor: string }) => [title, actor]),
    )
    expect(actors).toEqual({ 'طلب جديد': company.userName(2), 'تسديد طلب': company.userName(5) })
    const { treasury_accounts } = JSON.parse(await (await get('/suppliers/api/1', cookie)).text())
    expect(treasury_accounts).toContainEqual({ id: 2, name: 'صندوق المنصور', is_default: true })
  })
})

test('HTTPS works for who trusts its certificate, and offers an update', async () => {
  const server = await createDevServer({ products: 0, orders: 0, https: true })
  const get = (path: string) =>
    new Promise<Buffer>((resolve, reject) => {
      https
        .get(server.url + path, { ca: server.certificate }, (response) => resolve(buffer(response)))
        .on('error', reject)
    })
  const manifest = JSON.parse((await get('/static/downloads/kestav-management.json')).toString())
  const installer = await get(`/static/downloads/${manifest.filename}`)
  expect(createHash('sha256').update(installer).digest('hex')).toBe(manifest.sha256)
  await server.close()
})

test('an idempotency key applies once, refuses other content and survives a refusal', () => {
  const keys = new CommandKeys()
  const refuse = () => {
    throw new Error('refused')
  }
  expect(() => keys.once('a', { amount: 1 }, refuse)).toThrow('refused')
  expect(keys.once('a', { amount: 2, note: '' }, () => 5)).toBe(5)
  expect(keys.once('a', { note: '', amount: 2 }, () => 6)).toBe(5)
  expect(() => keys.once('a', { amount: 3 }, () => 7)).toThrow('معرّف العملية')
})

test('lists are searched by any spelling, and an early page equals that of the sorted list', () => {
  const rows = Array.from({ length: 3_000 }, (_, id) => ({ id, key: (id * 7919) % 500, name: `فاطمة ${id}` }))
  expect(search(rows, 'فاطمه ٢٩٩٩', (row) => row.name).map((row) => row.id)).toEqual([2999])
  for (const descending of [false, true]) {
    const sorted = rows.toSorted((a, b) => (descending ? b.key - a.key : a.key - b.key) || a.id - b.id)
    expect(slice(rows, 25, 50, { by: (row) => row.key, descending })).toEqual(sorted.slice(25, 50))
  }
})
