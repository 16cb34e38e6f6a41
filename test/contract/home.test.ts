/*
 * Tests the start page and the assistant's tools through plain HTTP, with no client layer between.
 * A server with 90 products and 130 orders is started before each test and closed after it, so a
 * sale made in one test doesn't leak into the next. Tests change the company directly through the
 * server object, then read the effect back through its endpoints as a named user.
 */
import { afterEach, beforeEach, expect, test } from 'vitest'
import type { Arguments } from '../../dev/server/assistant/tool'
import { sell } from '../../dev/server/company/sales'
import { createDevServer, type DevServer } from '../../dev/server/server'
import { localToolSchema } from '../../shared/localAssistant'
import { navigationTargetSchema } from '../../src/navigation/navigationTarget'

let server: DevServer
beforeEach(async () => {
  server = await createDevServer({ products: 90, orders: 130 })
})
afterEach(() => server.close())

async function ask(path: string, user = 'zainab.k', body?: object) {
  // The cookie is made for this one request, so calls within a test can act as different people. A
  // body turns the request into a POST.
  const reply = await fetch(server.url + path, {
    method: body ? 'POST' : 'GET',
    headers: { cookie: server.signIn(user) },
    body: body && JSON.stringify(body),
  })
  return { status: reply.status, data: await reply.json() }
}

test('the start page follows what happens in the company', async () => {
  const home = async (kind: string, user?: string) => (await ask(`/api/v1/desktop/workspace/${kind}`, user)).data
  // Both figures are read before the sale, because the checks below compare the change and not a
  // fixed total.
  const [sales, debts] = [await home('sales'), await home('receivables')]
  const items = [{ product_id: 1, quantity: 1, price: 9_000 }]
  const order = sell(server.company, { customer_id: 1, branch_id: 1, user_id: 2, items })
  // Nothing has been paid on the order, so its 1 × 9,000 raises the sales and the debts alike.
  expect(await home('sales')).toMatchObject({ ok: true, value: sales.value + 9_000 })
  expect(await home('receivables')).toMatchObject({ value: debts.value + 9_000 })
  expect((await home('shipping')).open_manifests).toBeGreaterThan(0)

  const { rows, has_more } = await home('activity')
  expect(rows[0]).toMatchObject({ actor: 'علي حسن', target: { window: 'orders', entityId: order.id } })
  expect(has_more).toBe(true)
  // The last id of the first page is the cursor. The set below would be smaller than the log if
  // that row came back again.
  const older = await home(`activity?before=${rows.at(-1).id}`)
  const log = [...rows, ...older.rows]
  expect(new Set(log.map((row) => row.id)).size).toBe(log.length)
  const times = log.map((row) => row.at)
  expect(times).toEqual(times.toSorted().reverse())
  for (const row of [...rows, ...older.rows]) navigationTargetSchema.parse(row.target)
  // Nobody reads of what he may not open.
  expect(new Set((await home('activity', 'omar.f')).rows.map((row: { target: object }) => row.target))).toEqual(
    new Set(),
  )
})

const TOOLS = '/kestav-ai/api/desktop/tools'
const call = (name: string, given: object, scope: string, user?: string) =>
  ask('/kestav-ai/api/desktop/tool', user, { name, arguments: given, scope })

test('every data tool can be offered to a model, and answers', async () => {
  const { tools, scope } = (await ask(TOOLS)).data
  expect(tools).toHaveLength(36)
  // The report's label has to be read first, since it is passed on as an argument below.
  const report = (await call('get_pending_agent_reports', {}, scope)).data.data.rows[0].label
  const order_id = server.company.orders.rows.findLast((order) => order.branch_id === 1)?.id
  const given: Arguments = { customer_id: 1, product_id: 1, supplier_id: 1, order_id, agent_id: 1, report, by: 'day' }
  for (const tool of tools) {
    localToolSchema.parse(tool)
    const names: string[] = tool.parameters.required ?? []
    // A required argument that is missing from the prepared ones gets a name as its text. A new
    // tool that requires another number needs an entry in them.
    const needed = names.map((name) => [name, given[name as keyof Arguments] ?? 'علي'])
    const { data } = await call(tool.name, Object.fromEntries(needed), scope)
    // The name stands on both sides so that a failure shows which tool it was.
    expect([tool.name, data]).toMatchObject([tool.name, { success: true, meta: { read_only: true } }])
  }
  // Text in place of an id fails the argument check, while 999 is well formed but lies beyond the
  // 90 products.
  expect((await call('get_product', { product_id: 'x' }, scope)).data.error.code).toBe('INVALID_ARGUMENTS')
  expect((await call('get_product', { product_id: 999 }, scope)).data.error.code).toBe('NOT_FOUND')
})

test('tools answer within the rights and the branch that they were offered for', async () => {
  const { tools, scope } = (await ask(TOOLS, 'ali.h')).data
  // The tool is left out of the offer and also refused when called by name.
  expect(tools.map((tool: { name: string }) => tool.name)).not.toContain('get_cash_balance')
  expect((await call('get_cash_balance', {}, scope, 'ali.h')).data.error.code).toBe('PERMISSION_DENIED')
  // This scope was offered to ali.h, so another user's call with it ends in status 409.
  expect((await call('get_customer', { customer_id: 1 }, scope, 'zainab.k')).status).toBe(409)
  const chat = await ask('/kestav-ai/api/desktop/chat', 'zainab.k', { message: 'شكد مبيعات اليوم؟' })
  expect(chat.data).toMatchObject({ success: true, message: expect.stringContaining('مبيعات اليوم') })
})
