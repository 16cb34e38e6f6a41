import { z } from 'zod'
import { type HrCommand, hrCommandSchema } from '../../../shared/hrOffline'
import type { OperationStatus } from '../../../shared/offline'
import { checked } from '../../basics/checked'
import type { OfflineDatabase } from '../../store/offlineDatabase'

/** An HR command as the queue of local operations keeps it. */
export const hrOperationSchema = z.strictObject({
  kind: z.literal('hr'),
  command: hrCommandSchema,
  /** It could be kept without the server when it was saved, so the user may also give it up. */
  localAllowed: z.boolean(),
  /** False while the server certainly has nothing of it: it can still take up another change. */
  transmitted: z.boolean().optional(),
  /** When it was saved or last took up a change, in epoch milliseconds. */
  modifiedAt: z.number().optional(),
  /** When the server's confirmation was noted, in epoch milliseconds. */
  acknowledgedAt: z.number().optional(),
})
export type HrOperation = z.infer<typeof hrOperationSchema>

export const readHrOperation = (payload: string): HrOperation => checked(hrOperationSchema, JSON.parse(payload))

export type StoredHrOperation = HrOperation & {
  id: string
  /** The operation's place in the queue. */
  number: number
  created: number
  status: OperationStatus
  /** The server's reply, once confirmed. */
  receipt: Record<string, unknown> | null
}

/** The scope's HR operations in these states, oldest first. */
export function hrOperations(store: OfflineDatabase, scope: string, ...states: OperationStatus[]): StoredHrOperation[] {
  return store
    .all<{ id: string; number: number; payload: string; created: number; status: OperationStatus; invoice: string }>(
      `SELECT rowid AS number, id, payload, created, status, invoice FROM operations
       WHERE scope = ? AND payload ->> 'kind' = 'hr' AND status IN (${states.map(() => '?').join()})
       ORDER BY created, rowid`,
      [scope, ...states],
    )
    .map(({ payload, invoice, ...row }) => ({
      ...row,
      ...readHrOperation(payload),
      receipt: invoice ? JSON.parse(invoice) : null,
    }))
}

/** Whose record the command is about. */
export const personOf = ({ payload }: HrCommand): unknown => payload.person_id

/** When somebody came or left, if the command says so in a readable form. */
export function timeOf({ payload }: HrCommand): string | null {
  const time = payload.occurred_at
  return typeof time === 'string' && !Number.isNaN(Date.parse(time)) ? time : null
}
