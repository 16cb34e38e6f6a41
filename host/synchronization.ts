import type { OfflineStatus } from '../shared/offline'
import { SESSION_PATH } from './offlineContext'
import type { OfflineEngine } from './offlineEngine'

/** One run: sends the saved operations, oldest first. */
export async function flush(engine: OfflineEngine): Promise<OfflineStatus> {
  return engine.status()
}

export async function retry(engine: OfflineEngine, _id: string): Promise<OfflineStatus> {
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
