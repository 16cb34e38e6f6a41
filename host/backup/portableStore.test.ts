import { randomBytes } from 'node:crypto'
import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, test } from 'vitest'
import type { Session } from '../../shared/session'
import { journalScopes } from '../offline/journals/journalScopes'
import { markRefused } from '../offline/journals/refusedCommands'
import { leftBehindByRestore } from '../offline/pendingWork'
import { OfflineDatabase } from '../store/offlineDatabase'
import { exportScoped, importScoped, type PortableProfile, parseProfile } from './portableStore'

const scope = 'a'.repeat(64)
const other = 'b'.repeat(64)
const owner = { server: 'https://shop.example', scope, permissions: ['view_pos', 'manage_orders'] }

let folder: string
const stores: OfflineDatabase[] = []
async function newStore(): Promise<OfflineDatabase> {
  const store = await OfflineDatabase.open(join(folder, `${stores.length}.enc`), randomBytes(32))
  stores.push(store)
  return store
}
let source: OfflineDatabase
beforeEach(async () => {
  folder = await mkdtemp(join(tmpdir(), 'kestav-portable-'))
  source = await newStore()
})
afterEach(async () => {
  await Promise.all(stores.splice(0).map((store) => store.close()))
  await rm(folder, { recursive: true, force: true })
})

/** An id that ends with the letter. */
const idOf = (letter: string) => `00000000-0000-4000-8000-00000000000${letter}`
const draft = {
  supplierId: 1,
  supplierName: 'النور',
  items: [{ product_id: 1, qty: 1, price: 5 }],
  note: '',
  stockMode: 'reserved',
}
const parts = JSON.stringify([{ id: idOf('1'), qty: 1 }])
const addOperation = (store: OfflineDatabase, letter: string, status = 'done', owned = scope) =>
  store.write(() => {
    const id = idOf(letter)
    const values = [id, owned, JSON.stringify(draft), status]
    store.run("INSERT INTO operations VALUES (?, ?, ?, 'بيع', 5, 1, ?, NULL, NULL)", values)
    store.run("INSERT INTO operation_reservations VALUES (?, ?, 'OFF-1')", [id, parts])
  })
const addStock = (store: OfflineDatabase, owned: string, used = 0) =>
  store.write(() =>
    store.run("INSERT INTO device_stock VALUES (?, ?, ?, 1, 'كابل', '', 5, ?, 0, 0)", [
      idOf(owned === scope ? '2' : '3'),
      owned,
      idOf('4'),
      used,
    ]),
  )
const device = (store: OfflineDatabase) =>
  store.one<{ value: string }>("SELECT value FROM metadata WHERE key = 'device'")?.value ?? ''

test('a scope moves to another store with its order, its device and nobody else’s data', async () => {
  await addOperation(source, 'f')
  await addOperation(source, 'a')
  await addOperation(source, 'c', 'done', other)
  // More than there was: another computer with an earlier backup has given it back.
  await addStock(source, scope, 7)
  const profile = parseProfile(JSON.parse(JSON.stringify(await exportScoped(source, owner))))
  expect(Object.keys(profile.tables)).toHaveLength(13)
  expect(Object.keys(profile.tables).at(-1)).toBe('operation_reservations')
  expect(profile).toMatchObject({ counter: 0, device: device(source) })

  const target = await newStore()
  await addOperation(target, '0')
  await importScoped(target, { ...profile, counter: 12 }, { ...owner, permissions: [...owner.permissions].reverse() })
  expect(target.all('SELECT id FROM operations ORDER BY rowid')).toEqual([{ id: idOf('f') }, { id: idOf('a') }])
  expect(target.all('SELECT operation_id AS id FROM operation_reservations ORDER BY rowid')).toEqual([
    { id: idOf('f') },
    { id: idOf('a') },
  ])
  expect(target.all('SELECT frozen FROM device_stock')).toEqual([{ frozen: 1 }])
  const metadata = Object.fromEntries(
    target.all<{ key: string; value: string }>('SELECT * FROM metadata').map(({ key, value }) => [key, value]),
  )
  expect(metadata).toMatchObject({ device: device(source), [`restored-stock:${scope}`]: '1' })
  expect(Number(metadata['receipt-counter'])).toBeGreaterThan(1_700_000_000)
})

const operation = (id: string, payload: object) => ({
  id,
  scope,
  payload: JSON.stringify(payload),
  label: '',
  total: 1,
  created: 1,
  status: 'pending',
  error: null,
  invoice: null,
})
const voucher = { operation: 'voucher.create', idempotency_key: idOf('a') }
const finance = (request: object, id = idOf('a')) =>
  operation(id, {
    kind: 'finance',
    request: { method: 'POST', path: '/api/finance/commands', body: voucher, ...request },
  })
const hostileRows: [string, string, object][] = [
  ['that sends something else as a voucher', 'operations', finance({ path: '/orders/cancel/1' })],
  ['with a voucher under another key', 'operations', finance({}, idOf('b'))],
  [
    'with a staff command under another key',
    'operations',
    operation(idOf('a'), { kind: 'hr', command: { id: idOf('b'), action: 'x', payload: {} }, localAllowed: true }),
  ],
  ['with a sale that nobody can read', 'operations', operation(idOf('a'), { kind: 'pos' })],
  [
    'that leads a stock request elsewhere',
    'stock_requests',
    { id: idOf('a'), scope, kind: '../auth/logout', payload: '{}', state: 'pending', error: null },
  ],
  ['with a reply that is no JSON', 'responses', { scope, key: '["/orders/data",[]]', body: '{', saved: 1 }],
  [
    'with a snapshot that nobody can read',
    'snapshots',
    { scope, id: 's', manifest: '{}', state: 'active', error: null, stale: 0 },
  ],
]

test.each<[string, (profile: PortableProfile) => object, string]>([
  ['of another branch', () => ({ scope: other }), 'النسخة تخص خادماً أو حساباً أو فرعاً أو صلاحيات مختلفة'],
  ['with other rights', () => ({ permissions: ['view_pos'] }), 'النسخة تخص خادماً أو حساباً أو فرعاً أو صلاحيات مختلفة'],
  [
    'with a table of the host’s own',
    ({ tables }) => ({ tables: { ...tables, metadata: [] } }),
    'بنية النسخة غير مدعومة',
  ],
  [
    'with SQL for a table name',
    ({ tables }) => ({ tables: { ...tables, 'operations; DROP TABLE contexts': [] } }),
    'بنية النسخة غير مدعومة',
  ],
  [
    'with a missing column',
    ({ tables }) => ({ tables: { ...tables, operations: tables.operations?.map(({ error, ...row }) => row) } }),
    'أعمدة النسخة غير متوافقة مع هذا الإصدار',
  ],
  [
    'with somebody else’s row',
    ({ tables }) => ({
      tables: { ...tables, operations: tables.operations?.map((row) => ({ ...row, scope: other })) },
    }),
    'سياق النسخة غير صالح',
  ],
  [
    'with a reservation of no sale',
    ({ tables }) => ({ tables: { ...tables, operations: [] } }),
    'سياق النسخة غير صالح',
  ],
  ...hostileRows.map(([name, table, row]): [string, (profile: PortableProfile) => object, string] => [
    name,
    ({ tables }) => ({ tables: { ...tables, [table]: [row] } }),
    'بنية النسخة غير مدعومة',
  ]),
])('a profile %s is refused and changes nothing', async (_, change, text) => {
  await addOperation(source, 'a')
  const profile = await exportScoped(source, owner)
  const target = await newStore()
  await addOperation(target, 'b')
  await expect(importScoped(target, { ...profile, ...change(profile) }, owner)).rejects.toThrow(text)
  expect(target.all('SELECT id FROM operations')).toEqual([{ id: idOf('b') }])
})

test('a receipt counter at the end of numbers is refused: no sale could be numbered any more', async () => {
  const profile = await exportScoped(source, owner)
  expect(() => parseProfile({ ...profile, counter: Number.MAX_SAFE_INTEGER })).toThrow()
})

test('unfinished work blocks an import into its own scope', async () => {
  const profile = await exportScoped(source, owner)
  await addOperation(source, 'a', 'conflict')
  await expect(importScoped(source, profile, owner)).rejects.toThrow('أكمل العمليات المحلية الحالية قبل الاستعادة')
})

test('a restore waits for unfinished work of every account and for stock that others hold', async () => {
  const isBlocked = (from = device(source)) => leftBehindByRestore(source, scope, from).length > 0
  await addStock(source, scope)
  expect([isBlocked(), isBlocked('another device')]).toEqual([false, true])
  await addStock(source, other, 5)
  expect(isBlocked()).toBe(false)

  const session = { user: { id: 2 }, tenant: { id: 1, slug: 'noor' }, branch: null } as Session
  await source.write(() => source.run('INSERT INTO contexts VALUES (?, ?, 1)', [other, JSON.stringify(session)]))
  expect(isBlocked()).toBe(false)
  const { stock } = journalScopes(other, session)
  await source.write(() =>
    source.run("INSERT INTO customer_commands VALUES (?, 'k', '', '', '', '', 1, 'uncertain')", [stock]),
  )
  expect(isBlocked()).toBe(true)
  // Nothing ever settles a command that the server refuses whenever it is sent.
  await source.write(() => markRefused(source, { scope: stock, key: 'k' }))
  expect(isBlocked()).toBe(false)
})
