import { sendKestavNetworkRequest } from '../server/kestavHttp'
import type { Work } from '../system/work'
import { getOfflineEngine, recordOfflineIssue } from './offlineRuntime'

const PERIOD_MS = 15_000

/**
 * For as long as the host runs, sends what was saved offline, and keeps the device ready to sell without the line. Failures
 * show in the offline status.
 */
export function startSynchronisation(work: Work, isPaused: () => boolean, periodMs = PERIOD_MS): () => void {
  const timer = setInterval(() => {
    if (!work.restoring && !isPaused()) void synchronizeOnce().catch(recordOfflineIssue)
  }, periodMs)
  timer.unref()
  return () => clearInterval(timer)
}

/** Only what it sends keeps the application from closing, not its waiting for a server that is away. */
async function synchronizeOnce(): Promise<void> {
  const engine = await getOfflineEngine(sendKestavNetworkRequest)
  await engine.synchronize()
  await engine.reconcileRestoredQuota()
  await engine.completeCopy()
}
