import { z } from 'zod'
import { uuidSchema } from '../../shared/ipc'
import { pendingLocalWork } from '../offline/pendingWork'
import type { OfflineDatabase } from '../store/offlineDatabase'
import { portableRows } from './portableRecords'

const rowSchema = z.record(z.string(), z.union([z.string(), z.number(), z.null()]))
type PortableRow = z.infer<typeof rowSchema>

/** The local data of one signed-in scope, as a backup carries it. */
const portableSchema = z.strictObject({
  version: z.literal(1),
  server: z.string(),
  scope: z.string().regex(/^[0-9a-f]{64}$/),
  device: uuidSchema,
  /** Far above any that was ever reached, and far below the end of numbers. */
  counter: z.int().min(0).max(1e12),
  permissions: z.array(z.string()),
  createdAt: z.iso.datetime({ precision: 3 }),
  tables: z.record(z.string(), z.array(rowSchema)),
})
export type PortableProfile = z.infer<typeof portableSchema>
export const parseProfile = (value: unknown): PortableProfile => portableSchema.parse(value)

/** Whose data it is: the same account on the same server, with the same rights. */
type ProfileOwner = { server: string; scope: string; permissions: readonly string[] }

/** Has no scope column: its rows belong to the scope's operations. */
const RESERVATIONS = 'operation_reservations'
const OWN_RESERVATIONS = `FROM ${RESERVATIONS} WHERE operation_id IN (SELECT id FROM operations WHERE scope = ?)`

function columns(store: OfflineDatabase, table: string): string[] {
  return store.all<{ name: string }>('SELECT name FROM pragma_table_info(?)', [table]).map(({ name }) => name)
}

function scopedTables(store: OfflineDatabase): string[] {
  return store
    .all<{ name: string }>("SELECT name FROM sqlite_master WHERE type = 'table' ORDER BY rowid")
    .map(({ name }) => name)
    .filter((name) => /^(?!sqlite_)[a-z_]+$/.test(name) && columns(store, name).includes('scope'))
}

export async function exportScoped(
  store: OfflineDatabase,
  { server, scope, permissions }: ProfileOwner,
): Promise<PortableProfile> {
  await store.settled()
  // By row number: an import keeps the order in which the rows were made.
  const tables = scopedTables(store).map((table) => [
    table,
    store.all<PortableRow>(`SELECT * FROM ${table} WHERE scope = ? ORDER BY rowid`, [scope]),
  ])
  const reservations = store.all<PortableRow>(`SELECT * ${OWN_RESERVATIONS} ORDER BY rowid`, [scope])
  return {
    version: 1,
    server,
    scope,
    device: store.metadata('device') ?? '',
    counter: Number(store.metadata('receipt-counter') ?? 0),
    permissions: [...permissions],
    createdAt: new Date().toISOString(),
    tables: { ...Object.fromEntries(tables), [RESERVATIONS]: reservations },
  }
}

/** Replaces the scope's data with the profile's, or changes nothing. */
export async function importScoped(
  store: OfflineDatabase,
  profile: PortableProfile,
  owner: ProfileOwner,
): Promise<void> {
  const { scope, permissions } = owner
  const sorted = (keys: readonly string[]) => JSON.stringify([...keys].sort())
  if (
    profile.server !== owner.server ||
    profile.scope !== scope ||
    sorted(profile.permissions) !== sorted(permissions)
  ) {
    throw new Error('النسخة تخص خادماً أو حساباً أو فرعاً أو صلاحيات مختلفة')
  }
  checkTables(store, profile)

  const now = Math.floor(Date.now() / 1000)
  const sells = permissions.includes('view_pos') || permissions.includes('can_manage_suppliers')
  await store.write(() => {
    if (pendingLocalWork(store, scope)) throw new Error('أكمل العمليات المحلية الحالية قبل الاستعادة')
    store.run(`DELETE ${OWN_RESERVATIONS}`, [scope])
    for (const [table, rows] of Object.entries(profile.tables)) {
      if (table === RESERVATIONS) store.run(`DELETE ${OWN_RESERVATIONS}`, [scope])
      else store.run(`DELETE FROM ${table} WHERE scope = ?`, [scope])
      const names = columns(store, table)
      const insert = `INSERT INTO ${table} VALUES (${names.map(() => '?').join(', ')})`
      for (const row of rows)
        store.run(
          insert,
          names.map((name) => row[name] ?? null),
        )
    }
    const remember = (key: string, value: string) =>
      store.run('INSERT OR REPLACE INTO metadata VALUES (?, ?)', [key, value])
    remember('device', profile.device)
    // Receipt numbers made after the export must not come again.
    remember('receipt-counter', String(Math.max(profile.counter, now)))
    store.run('UPDATE device_stock SET frozen = 1 WHERE scope = ?', [scope])
    if (sells) remember(`restored-stock:${scope}`, '1')
  })
}

/** A backup comes from outside: its table and column names go into statements only when they are the store's own. */
function checkTables(store: OfflineDatabase, { scope, tables }: PortableProfile): void {
  const operations = new Set(tables.operations?.map((row) => row.id))
  for (const [table, rows] of Object.entries(tables)) {
    const schema = Object.hasOwn(portableRows, table) ? portableRows[table] : undefined
    if (!schema) throw new Error('بنية النسخة غير مدعومة')
    const names = columns(store, table)
    for (const row of rows) {
      if (Object.keys(row).length !== names.length || !names.every((name) => Object.hasOwn(row, name))) {
        throw new Error('أعمدة النسخة غير متوافقة مع هذا الإصدار')
      }
      const isOwn = table === RESERVATIONS ? operations.has(row.operation_id ?? null) : row.scope === scope
      if (!isOwn) throw new Error('سياق النسخة غير صالح')
      if (!schema.safeParse(row).success) throw new Error('بنية النسخة غير مدعومة')
    }
  }
}
