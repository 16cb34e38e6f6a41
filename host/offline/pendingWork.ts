import type { OfflineDatabase } from '../store/offlineDatabase'
import { journalScopes } from './journals/journalScopes'
import { IS_REFUSED } from './journals/refusedCommands'

const exists = (store: OfflineDatabase, sql: string, params: string[]): boolean => store.one(sql, params) !== undefined

/** Work of the scope that the server has not confirmed: sales, drafts, journalled commands, a stock request. */
export function pendingLocalWork(store: OfflineDatabase, scope: string): boolean {
  return (
    exists(store, "SELECT 1 FROM operations WHERE scope = ? AND status NOT IN ('done', 'cancelled') LIMIT 1", [
      scope,
    ]) ||
    exists(store, "SELECT 1 FROM stock_requests WHERE scope = ? AND state = 'pending' LIMIT 1", [scope]) ||
    hasJournalledCommands(store, scope)
  )
}

function hasJournalledCommands(store: OfflineDatabase, scope: string): boolean {
  const stored = store.one<{ session: string }>('SELECT session FROM contexts WHERE id = ?', [scope])
  if (!stored) return false
  const { customers, stock, audit } = journalScopes(scope, JSON.parse(stored.session))
  return (
    exists(store, `SELECT 1 FROM customer_commands WHERE scope IN (?, ?) AND NOT ${IS_REFUSED} LIMIT 1`, [
      customers,
      stock,
    ]) || exists(store, `SELECT 1 FROM audit_commands WHERE scope = ? AND NOT ${IS_REFUSED} LIMIT 1`, [audit])
  )
}

/** Restoring now would leave unfinished work or set-aside stock behind in the store that is in use. */
export function restoreBlocked(store: OfflineDatabase, scope: string, device: string): boolean {
  const contexts = store.all<{ id: string }>('SELECT id FROM contexts')
  if (contexts.some(({ id }) => pendingLocalWork(store, id))) return true
  const unused = 'SELECT 1 FROM device_stock WHERE quantity > used + returned'
  return store.metadata('device') === device
    ? exists(store, `${unused} AND scope != ? LIMIT 1`, [scope])
    : exists(store, `${unused} LIMIT 1`, [])
}
