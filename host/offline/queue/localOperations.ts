import type { KestavResponse } from '../../../shared/ipc'
import type { OperationStatus } from '../../../shared/offline'
import { fateOf } from '../../../shared/refusals'
import type { OfflineDatabase } from '../../store/offlineDatabase'
import { endsSession, isConnectivityFailure, isHttpFailure } from '../offlineContext'

/** Work done on this device that the server gets later: a sale, a supplier draft, a finance draft or an HR command. */
export type LocalOperation = {
  /** Also the server's key for it: however often it is sent, it is done once. */
  id: string
  scope: string
  /** JSON; its `kind` tells what it is, and a supplier draft has none. */
  payload: string
  label: string
  total: number
  created: number
  status: OperationStatus
  error: string | null
  /** What the server gave it: a number, or an HR command's whole receipt. */
  invoice: string | null
}

/**
 * What becomes of the later operations in the run. Sales arrive in their order, so an open one holds back those behind it;
 * HR requests and draft vouchers, on which no sale depends, are a line of their own.
 */
export type NextStep = 'go on' | 'hold its line' | 'stop'

export const findOperation = (store: OfflineDatabase, id: string): LocalOperation | undefined =>
  store.one<LocalOperation>('SELECT * FROM operations WHERE id = ?', [id])

/** Inside a store write. */
export function addOperation(
  store: OfflineDatabase,
  { id, scope, payload, label, total, created }: Omit<LocalOperation, 'status' | 'error' | 'invoice'>,
): void {
  store.run("INSERT INTO operations VALUES (?, ?, ?, ?, ?, ?, 'pending', NULL, NULL)", [
    id,
    scope,
    payload,
    label,
    total,
    created,
  ])
}

/** How many operations of a scope the server has neither confirmed nor the user given up. */
export function countUnfinished(store: OfflineDatabase, scope: string): number {
  const unfinished = store.one<{ count: number }>(
    "SELECT count(*) AS count FROM operations WHERE scope = ? AND status NOT IN ('done', 'cancelled')",
    [scope],
  )
  return unfinished?.count ?? 0
}
/** From here on new sales and supplier drafts have to wait. */
export const MOST_UNFINISHED = 500

/**
 * Notes what became of an operation that was sent, unless that is settled for good.
 * Lost with a crash, the note is made again: the next run sends the operation once more, under the same id.
 */
export function settle(
  store: OfflineDatabase,
  id: string,
  { status, error = null, invoice = null }: { status: OperationStatus; error?: string | null; invoice?: string | null },
  /** What changes with it. */
  also: () => void = () => {},
): Promise<void> {
  return store.writeExpendable(() => {
    store.run(
      "UPDATE operations SET status = ?, error = ?, invoice = ? WHERE id = ? AND status NOT IN ('done', 'cancelled')",
      [status, error, invoice, id],
    )
    also()
  })
}

/** It waits for the server, or for its user, and is sent again by itself; any other failure has to be looked into. */
export const isOpenOutcome = (reply: KestavResponse): boolean =>
  fateOf(reply, 'kept', false) === 'open' || endsSession(reply)

const wantsPause = (reply: KestavResponse): boolean => isHttpFailure(reply, 429)

/** A sale is small: if even that breaks off, the line is gone. Any other trouble is its own, with the session just confirmed. */
export const afterOpenSale = (reply: KestavResponse): NextStep =>
  wantsPause(reply) || (!reply.ok && reply.failure === 'network') ? 'stop' : 'hold its line'

/**
 * A file may break off each time, or run out of time for a minute: one of these is enough for a run. Whether the server wants
 * a pause from sales, too, the first of them shows.
 */
export const afterRequest = (reply: KestavResponse): NextStep =>
  wantsPause(reply) || isConnectivityFailure(reply) ? 'hold its line' : 'go on'

/** The server's own reason for a refusal. */
export function refusalText(response: KestavResponse): string | null {
  const error = !response.ok && response.failure === 'http' && (response.data as { error?: unknown } | null)?.error
  return typeof error === 'string' ? error : null
}
