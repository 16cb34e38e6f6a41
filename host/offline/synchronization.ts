import { posSaleSchema, supplierDraftSchema } from '../../shared/offline'
import { type Session, sessionEnvelopeSchema } from '../../shared/session'
import { checked } from '../basics/checked'
import { sendHrCommand } from './hr/hrCommands'
import { hrOperationSchema } from './hr/hrOperations'
import type { LocalDevice, SyncRun } from './localDevice'
import { contextIdentity, endsSession, isHttpFailure, SESSION_PATH } from './offlineContext'
import { financeDraftSchema, sendFinanceDraft } from './queue/financeDrafts'
import { findOperation, type LocalOperation, type NextStep, settle } from './queue/localOperations'
import { sendSale } from './queue/offlineSales'

/** Of each line. */
const MOST_AT_ONCE = 100
/** Some minutes. */
const RUNS_AT_REST = 20

type Waiting = { id: string; line: 'requests' | 'sales' }

/** One run: sends the saved operations, oldest first, each line up to what holds it. */
export async function flush(device: LocalDevice): Promise<void> {
  const { store } = device
  await store.settled()
  const scope = device.context()?.id
  if (!scope) return
  const queued = store.all<Waiting>(
    `SELECT id, line FROM (
       SELECT *, row_number() OVER (PARTITION BY line ORDER BY created, number) AS place FROM (
         SELECT id, created, rowid AS number, iif(payload ->> 'kind' IN ('hr', 'finance'), 'requests', 'sales') AS line
         FROM operations WHERE scope = ? AND status IN ('pending', 'syncing')))
     WHERE place <= ${MOST_AT_ONCE} ORDER BY created, number`,
    [scope],
  )
  const waiting = queued.filter(({ id }) => !isResting(device, id))
  const { sessionTurn } = device
  const session = waiting.length ? await confirmSession(device, scope) : null
  if (session) await sendAll({ device, scope, session, sessionTurn }, waiting)
}

/** A request that ran out of time would do so again, at the others' cost. */
function isResting({ resting }: LocalDevice, id: string): boolean {
  const runs = resting.get(id)
  if (runs === undefined) return false
  if (runs > 1) resting.set(id, runs - 1)
  else resting.delete(id)
  return true
}

/** The session for which the operations were saved, or null when the server no longer knows it or cannot be reached. */
async function confirmSession(device: LocalDevice, scope: string): Promise<Session | null> {
  const response = await device.sender({ method: 'GET', path: SESSION_PATH, timeoutMs: 10_000 })
  if (!response.ok) {
    // Who has signed in meanwhile keeps offline access.
    const isCurrent = device.context()?.id === scope
    if (isCurrent && (endsSession(response) || isHttpFailure(response, 403))) await device.deactivate()
    device.error = 'توقفت المزامنة؛ يلزم اتصال وجلسة KESTAV فعّالة.'
    return null
  }
  const session = checked(sessionEnvelopeSchema, response.data)
  if (contextIdentity(device.serverUrl, session) !== scope || device.context()?.id !== scope) {
    device.error = 'تغيّر المستخدم أو الفرع؛ لم تُرسل العمليات.'
    return null
  }
  await device.remember(session)
  device.offline = false
  device.error = null
  return session
}

async function sendAll(run: SyncRun, waiting: Waiting[]): Promise<void> {
  const held = new Set<Waiting['line']>()
  for (const { id, line } of waiting) {
    if (run.device.context()?.id !== run.scope || run.device.isChangingBranch) return
    // A change of branch without an answer leaves the context as it was.
    if (run.device.sessionTurn !== run.sessionTurn) return
    if (held.has(line)) continue
    const operation = await claim(run, id)
    // The disk may have taken its time, and another user may have come.
    if (run.device.context()?.id !== run.scope) return
    const next = operation && (await send(run, operation))
    if (next === 'stop') return
    if (next !== 'hold its line') continue
    held.add(line)
    // Sales keep their order; among the requests the others go first next time.
    if (line === 'requests') run.device.resting.set(id, RUNS_AT_REST)
  }
}

/** Shows the operation as being sent, unless it has been settled or given up meanwhile. */
function claim({ device, scope }: SyncRun, id: string): Promise<LocalOperation | null> {
  const { store } = device
  return store.writeExpendable(() => {
    const operation = findOperation(store, id)
    const isWaiting = operation?.status === 'pending' || operation?.status === 'syncing'
    if (!isWaiting || device.context()?.id !== scope) return null
    store.run("UPDATE operations SET status = 'syncing' WHERE id = ?", [id])
    return operation
  })
}

const KINDS = {
  finance: { schema: financeDraftSchema, send: sendFinanceDraft },
  hr: { schema: hrOperationSchema, send: sendHrCommand },
  pos: { schema: posSaleSchema, send: sendSale },
  supplier: { schema: supplierDraftSchema, send: sendSale },
}

async function send(run: SyncRun, operation: LocalOperation): Promise<NextStep> {
  const payload = JSON.parse(operation.payload)
  const { schema, send } = KINDS[payload.kind as keyof typeof KINDS] ?? KINDS.supplier
  if (schema.safeParse(payload).success) return send(run, operation)
  // Saved by another version of the application, say: it must not hold up the others.
  const error = 'تعذّرت قراءة بيانات العملية المحفوظة؛ راجعها قبل إعادة المزامنة.'
  await settle(run.device.store, operation.id, { status: 'conflict', error })
  return 'go on'
}

/** The user has looked into a refused operation: it waits to be sent again. */
export async function retry(device: LocalDevice, id: string): Promise<void> {
  const scope = device.context()?.id
  if (!scope) throw new Error('سجّل الدخول إلى KESTAV للمتابعة.')
  await device.store.write(() =>
    device.store.run(
      "UPDATE operations SET status = 'pending', error = NULL WHERE id = ? AND scope = ? AND status = 'conflict'",
      [id, scope],
    ),
  )
}
