import { randomUUID } from 'node:crypto'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { JsonValue, KestavSuccess } from '../../../shared/ipc'
import { hold, TestEngine } from '../../../test/host/testEngine'
import { OfflineDatabase } from '../../store/offlineDatabase'

const CUSTOMERS = '/api/v1/desktop/customers'
const WAREHOUSES = '/api/v1/desktop/stock-operations/warehouse/locations'

type Fault = Parameters<TestEngine['server']['next']>[1]

let app: TestEngine
beforeEach(async () => {
  app = await TestEngine.start()
})
afterEach(() => app.close())

const customer = (name: string) => ({
  operation: 'create',
  idempotency_key: randomUUID() as string,
  data: { name, phone: '07701234567', phone2: '', city: '', address: '', notes: '' },
})
const update = (id: number) => ({ ...customer('محدث'), operation: 'update', id })
const create = (body: JsonValue) => app.post(`${CUSTOMERS}/commands`, body)
const list = () => app.engine.customerCommands.list()
const named = (name: string) => app.server.company.customers.rows.filter((row) => row.name === name).length
const answers = (status: number, body: object = { success: false, error: 'مرفوض' }): Fault => ({
  answer: { status, body },
})
const refusal = (error: string, status = 409) => ({ ok: false, failure: 'http', status, data: { error } })

test('a command is on disk before it leaves, and goes once the page has taken note', async () => {
  const onDisk: unknown[] = []
  app.onSend = async ({ method }) => {
    if (method === 'GET') return
    const disk = await OfflineDatabase.open(app.storeFile, app.storeKey)
    onDisk.push(disk.one('SELECT state FROM customer_commands'))
    await disk.close()
  }
  const body = customer('علي حسن')
  const reply = (await create(body)) as KestavSuccess
  expect(onDisk).toEqual([{ state: 'uncertain' }])
  expect(await list()).toMatchObject({ items: [{ key: body.idempotency_key, state: 'confirmed' }] })

  const { customerCommands } = app.engine
  const scope = reply.customerCommandScope ?? ''
  await expect(
    customerCommands.acknowledge(body.idempotency_key, `${CUSTOMERS}/commands`, 'a'.repeat(64)),
  ).rejects.toThrow('الجلسة أو الصلاحية غير متاحة')
  await customerCommands.acknowledge(body.idempotency_key, `${CUSTOMERS}/commands`, scope)
  expect(await list()).toEqual({ available: true, items: [] })
})

test('a command whose answer was lost outlives a restart and is done once, however often it is sent', async () => {
  app.server.next(`POST ${CUSTOMERS}`, { after: 'drop' })
  const body = customer('زينب')
  expect(await create(body)).toMatchObject({ failure: 'network' })
  await app.restart()
  expect(await list()).toMatchObject({ items: [{ state: 'uncertain', request: { body } }] })
  const { response } = await app.engine.customerCommands.retry(body.idempotency_key, app.sender)
  expect(response).toHaveProperty('customerCommandScope')
  expect(await create(body)).toHaveProperty('customerCommandScope')
  expect(named('زينب')).toBe(1)
})

test.each<[string, Fault, 'dropped' | 'kept']>([
  ['refused', answers(422), 'dropped'],
  ['refused as outdated', answers(409), 'dropped'],
  ['met by a server error', { before: 503 }, 'kept'],
  ['slowed down', answers(429), 'kept'],
  ['answered without a confirmation', answers(200, { success: true, data: { id: 0 } }), 'kept'],
  ['sent by a signed-out user', { session: 'ended' }, 'kept'],
])('a new command that is %s is %s', async (_, fault, fate) => {
  app.server.next(`POST ${CUSTOMERS}`, fault)
  expect(await create(customer('كرار'))).not.toHaveProperty('customerCommandScope')
  await app.signIn('zainab.k')
  expect((await list()).items).toHaveLength(fate === 'kept' ? 1 : 0)
})

test('without the right to change customers the offline access ends; without one for stock it stays', async () => {
  app.server.next('POST /api/v1/desktop', { ...answers(403), times: 2 })
  await app.post(WAREHOUSES, { operation_id: randomUUID(), reason: '', name: 'مخزن', code: 'W9', branch_id: 1 })
  expect(app.engine.context()).not.toBeNull()
  await create(customer('رنا'))
  expect(app.engine.context()).toBeNull()
})

test('a re-send that is refused leaves the command listed, and a new one may take its place', async () => {
  const lost = customer('سجاد')
  app.server.next(`POST ${CUSTOMERS}`, { before: 'drop' })
  await create(lost)
  expect(await create(customer('سجاد'))).toMatchObject(
    refusal('يوجد طلب حفظ لهذا المصدر؛ راجع طلبات الحفظ المحفوظة قبل إنشاء طلب آخر'),
  )
  app.server.next(`POST ${CUSTOMERS}`, answers(422))
  await create(lost)
  await app.restart()
  expect(await list()).toMatchObject({ items: [{ state: 'uncertain', refused: true }] })

  // Sent once more, it may have been applied: it counts again until the server has said so.
  app.server.next(`POST ${CUSTOMERS}`, { after: 'drop' })
  await create(lost)
  expect(await create(customer('سجاد'))).toMatchObject({ status: 409 })
  app.server.next(`POST ${CUSTOMERS}`, answers(422))
  await create(lost)
  const next = customer('سجاد علي')
  expect(await create(next)).toMatchObject({ ok: true })
  expect(await list()).toMatchObject({ items: [{ key: next.idempotency_key }] })
  expect(app.engine.store.all("SELECT * FROM metadata WHERE key LIKE 'refused%'")).toEqual([])
})

test('a saved command cannot be changed, and a hundred wait at most', async () => {
  app.server.next(`POST ${CUSTOMERS}`, { before: 503 })
  const body = update(1)
  await create(body)
  const { store } = app.engine
  await store.write(() =>
    store.run(
      `WITH RECURSIVE n(i) AS (SELECT 2 UNION ALL SELECT i + 1 FROM n WHERE i < 100)
       INSERT INTO customer_commands
       SELECT scope, 'key ' || i, path, 'target ' || i, payload, fingerprint, created, state FROM customer_commands, n`,
    ),
  )
  expect(await create(update(101))).toMatchObject(refusal('راجع طلبات الحفظ المحفوظة قبل إضافة المزيد'))
  expect(await create({ ...body, id: 7 })).toMatchObject(refusal('لا يمكن تغيير بيانات طلب محفوظ؛ استرجع الطلب الأصلي'))
  expect(app.server.received(`POST ${CUSTOMERS}`)).toHaveLength(1)
  await create(body)
  expect(app.server.received(`POST ${CUSTOMERS}`)).toHaveLength(2)
})

test('nothing is saved or sent while the server is away, for another user, or for no command', async () => {
  app.server.next('/api/v1/desktop/auth/session', { before: 'drop' })
  expect(await create(customer('نور'))).toMatchObject({ failure: 'network', source: 'check' })
  const invalid = { status: 400, data: { error: 'طلب العميل أو رقم العملية غير صالح' } }
  expect(await create({ ...customer('نور'), idempotency_key: 'x' })).toMatchObject(invalid)
  expect(await app.post('/api/v1/desktop/%63ustomers/commands', customer('نور'))).toMatchObject(invalid)
  expect(await create({ ...customer('نور'), notes: 'ن'.repeat(130_000) })).toMatchObject(invalid)
  expect((await list()).items).toEqual([])

  // Somebody else's cookie has taken the place of the user's.
  app.onSend = () => {
    app.onSend = () => {}
    return app.takeCookieOf('ali.h')
  }
  expect(await create(customer('نور'))).toMatchObject({ failure: 'unauthenticated' })
  expect(app.engine.context()).toBeNull()
  expect(app.server.received(`POST ${CUSTOMERS}`)).toEqual([])
})

test('a command that waits for another one goes out for who gave it, or not at all', async () => {
  const { wait, release } = hold()
  app.server.next(`POST ${CUSTOMERS}`, { wait })
  const first = create(customer('أول'))
  const second = create(customer('ثانٍ'))
  await vi.waitFor(() => expect(app.server.received(`POST ${CUSTOMERS}`)).toHaveLength(1), 10_000)
  await app.signIn('ali.h')
  expect(app.engine.context()?.session.permissions).toContain('manage_customers')
  release()
  await first
  expect(await second).toMatchObject(refusal('تغيّرت جلسة الدخول؛ لم تُرسل العملية.'))
  expect([named('أول'), named('ثانٍ')]).toEqual([1, 0])
})

test('stock and customer commands are kept apart, and each user sees only what is the user’s to send', async () => {
  app.server.next('POST /api/v1/desktop', { before: 503, times: 2 })
  await create(customer('هدى'))
  await app.post(WAREHOUSES, {
    operation_id: randomUUID(),
    reason: 'توسعة',
    name: 'مخزن',
    code: 'W9',
    branch_id: 1,
    warehouse_kind: 'main',
  })
  const keys = async () => [(await list()).items.length, (await app.engine.stockCommands.list()).items.length]
  expect(await keys()).toEqual([1, 1])
  await app.signIn('hussein.m')
  expect(await keys()).toEqual([0, 0])
  await app.signIn('zainab.k')
  expect(await keys()).toEqual([1, 1])
})
