import type { OfflineStatus } from '../shared/offline'
import { type Session, sessionEnvelopeSchema } from '../shared/session'
import { checked } from './bridge/checked'
import { sendFinanceDraft } from './financeDrafts'
import { sendHrCommand } from './hrCommands'
import { findOperation, type LocalOperation, type NextStep, type SyncRun } from './localOperations'
import { contextIdentity, endsSession, isHttpFailure, SESSION_PATH } from './offlineContext'
import type { OfflineEngine } from './offlineEngine'
import { sendSale } from './offlineSales'

const MOST_AT_ONCE = 100

/** One run: sends the saved operations, oldest first, up to the first whose outcome stays open. */
export async function flush(engine: OfflineEngine): Promise<OfflineStatus> {
  const { store } = engine
  await store.settled()
  const scope = engine.context()?.id
  if (!scope) return engine.status()
  const waiting = store.all<{ id: string }>(
    `SELECT id FROM operations WHERE scope = ? AND status IN ('pending', 'syncing')
     ORDER BY created, rowid LIMIT ${MOST_AT_ONCE}`,
    [scope],
  )
  const session = waiting.length ? await confirmSession(engine, scope) : null
  if (session) await sendAll({ engine, scope, session }, waiting)
  return engine.status()
}

/** The session for which the operations were saved, or null when the server no longer knows it or cannot be reached. */
async function confirmSession(engine: OfflineEngine, scope: string): Promise<Session | null> {
  const response = await engine.sender({ method: 'GET', path: SESSION_PATH, timeoutMs: 10_000 })
  if (!response.ok) {
    // Who has signed in meanwhile keeps offline access.
    const isCurrent = engine.context()?.id === scope
    if (isCurrent && (endsSession(response) || isHttpFailure(response, 403))) await engine.deactivate()
    engine.error = 'توقفت المزامنة؛ يلزم اتصال وجلسة KESTAV فعّالة.'
    return null
  }
  const session = checked(sessionEnvelopeSchema, response.data)
  if (contextIdentity(engine.serverUrl, session) !== scope || engine.context()?.id !== scope) {
    engine.error = 'تغيّر المستخدم أو الفرع؛ لم تُرسل العمليات.'
    return null
  }
  await engine.remember(session)
  engine.offline = false
  engine.error = null
  return session
}

async function sendAll(run: SyncRun, waiting: { id: string }[]): Promise<void> {
  for (const { id } of waiting) {
    if (run.engine.context()?.id !== run.scope) return
    const operation = await claim(run, id)
    if (operation && (await send(run, operation)) === 'stop') return
  }
}

/** Shows the operation as being sent, unless it has been settled or given up meanwhile. */
function claim({ engine, scope }: SyncRun, id: string): Promise<LocalOperation | null> {
  const { store } = engine
  return store.writeExpendable(() => {
    const operation = findOperation(store, id)
    const isWaiting = operation?.status === 'pending' || operation?.status === 'syncing'
    if (!isWaiting || engine.context()?.id !== scope) return null
    store.run("UPDATE operations SET status = 'syncing' WHERE id = ?", [id])
    return operation
  })
}

function send(run: SyncRun, operation: LocalOperation): Promise<NextStep> {
  switch (JSON.parse(operation.payload).kind) {
    case 'finance':
      return sendFinanceDraft(run, operation)
    case 'hr':
      return sendHrCommand(run, operation)
    default:
      return sendSale(run, operation)
  }
}

/** The user has looked into a refused operation and sends it again. */
export async function retry(engine: OfflineEngine, id: string): Promise<OfflineStatus> {
  const scope = engine.context()?.id
  if (!scope) throw new Error('سجّل الدخول إلى KESTAV للمتابعة.')
  await engine.store.write(() =>
    engine.store.run(
      "UPDATE operations SET status = 'pending', error = NULL WHERE id = ? AND scope = ? AND status = 'conflict'",
      [id, scope],
    ),
  )
  return engine.synchronize()
}

/** Sends what waits, then downloads the lists and the staff's data for reading without the server. */
export async function downloadSnapshot(engine: OfflineEngine, restart: boolean): Promise<OfflineStatus> {
  const session = await engine.request({ method: 'GET', path: SESSION_PATH })
  if (!session.ok || session.source) throw new Error('يلزم اتصال بالسيرفر لتنزيل نسخة البيانات.')
  await engine.synchronize()
  if (restart) await engine.snapshot.reset()
  await engine.snapshot.download()
  await engine.hr.download()
  return engine.status()
}
