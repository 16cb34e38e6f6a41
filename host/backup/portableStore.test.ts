import { randomBytes } from 'node:crypto'
import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, test } from 'vitest'
import type { Session } from '../../shared/session'
import { journalScopes } from '../offline/journals/journalScopes'
import { markRefused } from '../offline/journals/refusedCommands'
import { restoreBlocked } from '../offline/pendingWork'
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

const addOperation = (store: OfflineDatabase, id: string, status = 'done', owned = scope) =>
  store.write(() => {
    store.run("INSERT INTO operations VALUES (?, ?, '{}', 'بيع', 5, 1, ?, NULL, NULL)", [id, owned, status])
    store.run("INSERT INTO operation_reservations VALUES (?, '[]', 'OFF-1')", [id])
  })
const addStock = (store: OfflineDatabase, owned: string, used = 0) =>
  store.write(() =>
    store.run("INSERT INTO device_stock VALUES (?, ?, 'g', 1, 'كابل', '', 5, ?, 0, 0)", [owned, owned, used]),
  )
const device = (store: OfflineDatabase) =>
  store.one<{ value: string }>("SELECT value FROM metadata WHERE key = 'device'")?.value ?? ''

test('a scope moves to another store with its order, its device and nobody else’s data', async () => {
  await addOperation(source, 'z')
  await addOperation(source, 'a')
  await addOperation(source, 'x', 'done', other)
  await addStock(source, scope)
  const profile = parseProfile(JSON.parse(JSON.stringify(await exportScoped(source, owner))))
  expect(Object.keys(profile.tables)).toHaveLength(13)
  expect(Object.keys(profile.tables).at(-1)).toBe('operation_reservations')
  expect(profile).toMatchObject({ counter: 0, device: device(source) })

  const target = await newStore()
  await addOperation(target, 'old')
  await importScoped(target, { ...profile, counter: 12 }, { ...owner, permissions: [...owner.permissions].reverse() })
  expect(target.all('SELECT id FROM operations ORDER BY rowid')).toEqual([{ id: 'z' }, { id: 'a' }])
  expect(target.all('SELECT operation_id AS id FROM operation_reservations ORDER BY rowid')).toEqual([
    { id: 'z' },
    { id: 'a' },
  ])
  expect(target.all('SELECT frozen FROM device_stock')).toEqual([{ frozen: 1 }])
  const metadata = Object.fromEntries(
    target.all<{ key: string; value: string }>('SELECT * FROM metadata').map(({ key, value }) => [key, value]),
  )
  expect(metadata).toMatchObject({ device: device(source), [`restored-stock:${scope}`]: '1' })
  expect(Number(metadata['receipt-counter'])).toBeGreaterThan(1_700_000_000)
})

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
])('a profile %s is refused and changes nothing', async (_, change, text) => {
  await addOperation(source, 'a')
  const profile = await exportScoped(source, owner)
  const target = await newStore()
  await addOperation(target, 'mine')
  await expect(importScoped(target, { ...profile, ...change(profile) }, owner)).rejects.toThrow(text)
  expect(target.all('SELECT id FROM operations')).toEqual([{ id: 'mine' }])
})

test('unfinished work blocks an import into its own scope', async () => {
  const profile = await exportScoped(source, owner)
  await addOperation(source, 'a', 'conflict')
  await expect(importScoped(source, profile, owner)).rejects.toThrow('أكمل العمليات المحلية الحالية قبل الاستعادة')
})

test('a restore waits for unfinished work of every account and for stock that others hold', async () => {
  const isBlocked = (from = device(source)) => restoreBlocked(source, scope, from)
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
