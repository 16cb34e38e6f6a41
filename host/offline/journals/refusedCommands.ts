import type { OfflineDatabase } from '../../store/offlineDatabase'

/*
 * A journalled command whose re-send the server has refused stays listed, but it holds up nothing any more: a new
 * command may take its place. The mark is a row of `metadata`, so that the journals' tables keep the form that older
 * stores know. Everything here runs inside the action of a store write.
 */

type Command = { scope: string; key: string }
const markOf = ({ scope, key }: Command) => `refused:${scope}:${key}`

/** SQL condition on a row of a journal table. */
export const IS_REFUSED = "('refused:' || scope || ':' || key) IN (SELECT key FROM metadata)"

export function markRefused(store: OfflineDatabase, command: Command): void {
  store.run("INSERT OR REPLACE INTO metadata VALUES (?, '1')", [markOf(command)])
}

/** Before the command leaves again: from then on it may be applied. */
export function clearRefused(store: OfflineDatabase, command: Command): void {
  store.run('DELETE FROM metadata WHERE key = ?', [markOf(command)])
}

/** Makes room for a new command. */
export function removeRefused(
  store: OfflineDatabase,
  table: 'customer_commands' | 'audit_commands',
  scope: string,
  target: string,
): void {
  const refused = `FROM ${table} WHERE scope = ? AND target = ? AND ${IS_REFUSED}`
  const keys = store.all<{ key: string }>(`SELECT key ${refused}`, [scope, target])
  store.run(`DELETE ${refused}`, [scope, target])
  for (const { key } of keys) clearRefused(store, { scope, key })
}
