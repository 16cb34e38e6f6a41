import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { z } from 'zod'
import type { KestavResponse } from '../../shared/ipc'
import type { Session } from '../../shared/session'
import { SessionStore } from '../state/session'
import { type ApiOutcome, onApiOutcome } from './errors'
import { fakeHost, httpFailure, success } from './fakeHost'
import { orders } from './kestav/orders'
import { type ApiRequest, apiRequest, auditRequest, submitApiForm } from './request'
import { resendStockCommand, stockOperationCommand, stockStorageCommand } from './stockCommands'

const CUSTOMERS = '/api/v1/desktop/customers'
const AUDITS = '/api/v1/desktop/inventory-audits'
const key = '7b0f4e7e-3f1c-4a53-8a0e-5d5f4f9f1a11'
const scope = 'a'.repeat(64)
const anything = z.unknown()

let outcomes: (string | null)[]
let stopListening: () => void
beforeEach(() => {
  outcomes = []
  stopListening = onApiOutcome((outcome: ApiOutcome) => outcomes.push(outcome ? outcome.kind : null))
})
afterEach(() => {
  stopListening()
  vi.unstubAllGlobals()
  SessionStore.setState(SessionStore.getInitialState())
})

test('members and query entries without a value are not sent; empty texts are', async () => {
  const host = fakeHost()
  await apiRequest(
    {
      method: 'POST',
      path: '/orders/x',
      query: { a: undefined, b: '' },
      body: { c: undefined, d: [{ e: undefined, f: null }] },
    },
    anything,
  )
  expect(host.requests).toStrictEqual([
    { method: 'POST', path: '/orders/x', query: { b: '' }, body: { d: [{ f: null }] } },
  ])
})

test('an older host gets no command that it could not keep', async () => {
  const host = fakeHost({ withoutRecovery: true })
  // The server decodes the path, so an escaped one is a customer command too.
  for (const path of [`${CUSTOMERS}/commands`, '/api/v1/desktop/%63ustomers/commands']) {
    await expect(apiRequest({ method: 'POST', path, body: {} }, anything)).rejects.toMatchObject({
      kind: 'refused',
      message: 'أعد تشغيل نسخة KESTAV المحدثة لتفعيل الحفظ الآمن لطلبات العملاء',
    })
  }
  await expect(stockOperationCommand('/branch/rules', { operation_id: key })).rejects.toMatchObject({
    kind: 'refused',
  })
  expect(host.requests).toEqual([])
  await apiRequest({ method: 'GET', path: CUSTOMERS }, anything)
  expect(host.requests).toHaveLength(1)
})

test('a confirmed customer command is closed at the host before the caller hears of it', async () => {
  const command: ApiRequest = { method: 'POST', path: `${CUSTOMERS}/commands`, body: { idempotency_key: key } }
  const host = fakeHost({ answer: success({}, { customerCommandScope: scope }), focusedForm: { id: 'form' } })
  await apiRequest(command, anything)
  expect(host.acknowledged).toEqual([{ key, path: command.path, scope }])
  expect(host.savedForms).toEqual([{ id: 'form' }])

  const unscoped = fakeHost({ answer: success({}), focusedForm: {} })
  await expect(apiRequest(command, anything)).rejects.toMatchObject({
    kind: 'server',
    message: 'وصل تأكيد الخادم، وتعذّر إغلاق طلب الحفظ المحلي؛ راجعه من طلبات الحفظ المحفوظة',
  })
  expect(unscoped.savedForms).toEqual([])
  await apiRequest({ ...command, body: {} }, anything)
})

test('a question asked in a form saves nothing of it', async () => {
  const host = fakeHost({ answer: success({ ok: true, fee: 5_000 }), focusedForm: {} })
  await orders.quoteDeliveryFee('بغداد', [])
  expect(host.requests).toHaveLength(1)
  expect(host.savedForms).toEqual([])
})

test('a saved form is announced for posts from a form, and for every upload', async () => {
  const inForm = fakeHost({ focusedForm: { id: 'form' } })
  await apiRequest({ method: 'GET', path: '/orders/data' }, anything)
  expect(inForm.savedForms).toEqual([])
  const outside = fakeHost()
  await apiRequest({ method: 'POST', path: '/orders/payment' }, anything)
  expect(outside.savedForms).toEqual([])
  await submitApiForm({ path: '/inventory/add', fields: [] }, anything)
  expect(outside.savedForms).toEqual([null])
})

const local = { source: 'offline' }
test.each<{ name: string; request: ApiRequest; reply?: KestavResponse; heard: (string | null)[] }>([
  { name: 'an answer', request: { method: 'GET', path: '/orders/data' }, heard: [null] },
  {
    name: 'local data',
    request: { method: 'GET', path: '/orders/data' },
    reply: success({}, local),
    heard: ['network'],
  },
  { name: 'the local audit status', request: { method: 'GET', path: `${AUDITS}/local/status` }, heard: [] },
  {
    name: 'a failed local audit status',
    request: { method: 'GET', path: `${AUDITS}/local/status` },
    reply: httpFailure(503),
    heard: ['server'],
  },
  {
    name: 'a discarded local count',
    request: { method: 'POST', path: `${AUDITS}/local/actions`, body: { operation: 'discard' } },
    heard: [],
  },
  {
    // Else the status would flip with every 8-second probe while a count waits to be sent.
    name: 'an audit read answered from waiting counts',
    request: { method: 'GET', path: `${AUDITS}/3/lines` },
    reply: success({}, local),
    heard: [],
  },
  {
    name: 'an audit command kept on the device',
    request: { method: 'POST', path: `${AUDITS}/3/commands`, body: {} },
    reply: success({}, local),
    heard: ['network'],
  },
])('the connection hears of $name: $heard', async ({ request, reply = success({}), heard }) => {
  fakeHost({ answer: reply })
  await apiRequest(request, anything).catch(() => {})
  expect(outcomes).toEqual(heard)
})

test('an unexpected answer still counts as an answer', async () => {
  fakeHost({ answer: success({ success: false }) })
  const request = apiRequest({ method: 'GET', path: '/orders/data' }, z.object({ success: z.literal(true) }))
  await expect(request).rejects.toMatchObject({ kind: 'invalid_response', status: 200 })
  expect(outcomes).toEqual([null])
})

const session = {
  user: { id: 4, name: '', username: '', role: null },
  tenant: { id: 2, slug: 'noor', name: null, business_type: 'retail' },
  branch: null,
  roles: [],
  permissions: [],
  session_max_age_seconds: 1,
} satisfies Session
const context = { tenant_slug: 'noor', tenant_id: 2, actor_id: 4, branch_id: null, branch_scope: 'branch' }

test('an audit command names its context and is closed once confirmed', async () => {
  const confirmed = success({}, { auditCommandScope: scope, auditCommandPath: `${AUDITS}/3/commands` })
  const host = fakeHost({ answer: confirmed })
  const command: ApiRequest = {
    method: 'POST',
    path: `${AUDITS}/3/commands`,
    body: { action: 'pause', idempotency_key: key, audit_context: { tenant_slug: 'other' } },
  }
  await expect(auditRequest(command, anything)).rejects.toMatchObject({ kind: 'unauthenticated' })
  SessionStore.getState().signedIn(session)
  await auditRequest(command, anything)
  expect(host.requests).toMatchObject([
    { body: { audit_context: context } },
    { path: `${AUDITS}/local/actions`, body: { operation: 'ack', key, path: `${AUDITS}/3/commands`, scope } },
  ])
  // A retry carries the key under another name.
  await auditRequest({ method: 'POST', path: `${AUDITS}/local/actions`, body: { operation: 'retry', key } }, anything)
  expect(host.requests.at(-1)).toMatchObject({ body: { operation: 'ack', key } })
})

test('in a plain browser an audit command goes to the page’s own origin', async () => {
  SessionStore.getState().signedIn(session)
  const sent: [URL, RequestInit][] = []
  let answer = Response.json({ success: true })
  vi.stubGlobal('location', { origin: 'https://kestav.example' })
  vi.stubGlobal('fetch', async (url: URL, init: RequestInit) => {
    sent.push([url, init])
    return answer
  })
  const command: ApiRequest = { method: 'POST', path: AUDITS, query: { page: 1, q: undefined }, body: {} }
  await auditRequest(command, anything)
  expect(sent[0]?.[0].href).toBe(`https://kestav.example${AUDITS}?page=1`)
  expect(JSON.parse(String(sent[0]?.[1].body))).toEqual({ audit_context: context })
  answer = new Response('<html>', { status: 500 })
  await expect(auditRequest(command, anything)).rejects.toMatchObject({ kind: 'invalid_response' })
})

const stockReply = {
  success: true,
  data: { id: 5, type: 'stock_transfer', ledger_kind: 'branch', status: 'draft' },
  operation_id: key,
}
const place = {
  id: 1,
  key: 'storage:1',
  branch_id: 1,
  branch_name: '',
  code: 'A',
  name: 'A',
  kind: 'storage',
  is_active: true,
  revision: null,
}
const placeReply = { success: true, data: { id: 1, type: 'storage_location', location: place } }

test('a stock operation is closed when the host kept it; a storage command must have been kept', async () => {
  const host = fakeHost({ answer: success(stockReply, { customerCommandScope: scope }), focusedForm: {} })
  expect(await stockOperationCommand('/branch/transfers', { operation_id: key })).toMatchObject({ id: 5 })
  expect(host.acknowledged).toEqual([{ key, path: '/api/v1/desktop/stock-operations/branch/transfers', scope }])
  expect(host.savedForms).toEqual([])

  fakeHost({ answer: success(stockReply) })
  expect(await stockOperationCommand('/branch/transfers', { operation_id: key })).toMatchObject({ id: 5 })
  fakeHost({ answer: success(placeReply) })
  await expect(stockStorageCommand('/locations', { operation_id: key })).rejects.toMatchObject({
    message: 'تعذر تثبيت تأكيد العملية؛ راجع طلبات المخزون المحفوظة',
  })
  const wrongType = fakeHost({ answer: success(placeReply, { customerCommandScope: scope }) })
  await expect(stockStorageCommand('/transfers', { operation_id: key })).rejects.toMatchObject({
    kind: 'invalid_response',
  })
  expect(wrongType.acknowledged).toEqual([])
})

test('a saved storage command is read and closed by its own path', async () => {
  const path = '/api/v1/desktop/stock-operations/storage/locations'
  const response = success(placeReply, { customerCommandScope: scope })
  const host = fakeHost({ saved: { request: { method: 'POST', path }, response } })
  expect(await resendStockCommand(key)).toMatchObject({ type: 'storage_location' })
  expect(host.acknowledged).toEqual([{ key, path, scope }])
})
