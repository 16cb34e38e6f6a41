import type { AuditAction, AuditLocalStatus } from '../../../shared/inventoryAudit'
import type { KestavRequest } from '../../../shared/ipc'
import { canonical, sha256 } from '../../basics/digest'
import type { OfflineDatabase } from '../../store/offlineDatabase'
import { clearRefused, IS_REFUSED, markRefused, removeRefused } from '../journals/refusedCommands'

/** A command as the journal keeps it. */
export type SavedAuditCommand = {
  scope: string
  /** The command's idempotency key. */
  key: string
  path: string
  /** Null for the command that creates a session. */
  session_id: number | null
  line_id: number | null
  action: AuditAction
  /** JSON of the request. */
  payload: string
  created: number
  state: AuditLocalStatus['items'][number]['state']
  error: string | null
  /** JSON of the server's confirmation. */
  reply: string | null
  refused: boolean
}
type NewAuditCommand = Pick<SavedAuditCommand, 'scope' | 'key' | 'session_id' | 'line_id' | 'action'> & {
  request: KestavRequest
}

/** The journal holds one command for each line, and one for the session as a whole. */
export const targetOf = ({ session_id, line_id }: Pick<SavedAuditCommand, 'session_id' | 'line_id'>): string =>
  `${session_id ?? 'create'}:${line_id ?? 'session'}`

/** The saved commands on audits. What changes them runs inside the action of a store write. */
export class AuditJournal {
  constructor(private readonly store: OfflineDatabase) {}

  private select(scope: string, condition = '', values: (string | number)[] = []): SavedAuditCommand[] {
    return this.store
      .all<SavedAuditCommand>(
        `SELECT *, ${IS_REFUSED} AS refused FROM audit_commands WHERE scope = ? ${condition} ORDER BY created, key`,
        [scope, ...values],
      )
      .map((row) => ({ ...row, refused: Boolean(row.refused) }))
  }

  all(scope: string): SavedAuditCommand[] {
    return this.select(scope)
  }

  find(scope: string, key: string): SavedAuditCommand | undefined {
    return this.select(scope, 'AND key = ?', [key])[0]
  }

  /** The command that holds up others on the same target. */
  open(scope: string, target: string): SavedAuditCommand | undefined {
    return this.select(scope, `AND target = ? AND NOT ${IS_REFUSED}`, [target])[0]
  }

  /** All that hold up what concerns the session as a whole. */
  openIn(scope: string, sessionId: number): SavedAuditCommand[] {
    return this.select(scope, `AND session_id = ? AND NOT ${IS_REFUSED}`, [sessionId])
  }

  /** Whether counts that were made offline wait to be settled. */
  holdsCounts(scope: string, sessionId: number): boolean {
    return this.select(scope, "AND session_id = ? AND action = 'save_offline_count'", [sessionId]).length > 0
  }

  add(command: NewAuditCommand, state: 'pending' | 'uncertain', created: number): void {
    const { scope, key, session_id, line_id, action, request } = command
    const target = targetOf(command)
    removeRefused(this.store, 'audit_commands', scope, target)
    this.store.run('INSERT INTO audit_commands VALUES (?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?, NULL, NULL)', [
      scope,
      key,
      request.path,
      target,
      session_id,
      line_id,
      action,
      JSON.stringify(request),
      sha256(canonical(request)),
      created,
      state,
    ])
  }

  /** An offline count that was never sent gives way to a newer one. */
  removePending(scope: string, target: string): void {
    this.store.run("DELETE FROM audit_commands WHERE scope = ? AND target = ? AND state = 'pending'", [scope, target])
  }

  remove(command: SavedAuditCommand): void {
    this.store.run('DELETE FROM audit_commands WHERE scope = ? AND key = ?', [command.scope, command.key])
    clearRefused(this.store, command)
  }

  /** From now on the server may have applied it. */
  markSent(command: SavedAuditCommand): void {
    this.store.run("UPDATE audit_commands SET state = 'uncertain' WHERE scope = ? AND key = ?", [
      command.scope,
      command.key,
    ])
    clearRefused(this.store, command)
  }

  confirm({ scope, key }: SavedAuditCommand, reply: string): void {
    this.store.run(
      "UPDATE audit_commands SET state = 'confirmed', error = NULL, reply = ? WHERE scope = ? AND key = ?",
      [reply, scope, key],
    )
  }

  /** `isRefused`: the server said no to a re-send. */
  keep(command: SavedAuditCommand, state: 'uncertain' | 'conflict', error: string, isRefused = false): void {
    this.store.run('UPDATE audit_commands SET state = ?, error = ? WHERE scope = ? AND key = ?', [
      state,
      error,
      command.scope,
      command.key,
    ])
    if (isRefused) markRefused(this.store, command)
  }
}
