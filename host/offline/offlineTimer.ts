import { sendKestavNetworkRequest } from '../server/kestavHttp'
import type { Work } from '../system/work'
import { getOfflineEngine, recordOfflineIssue } from './offlineRuntime'

const PERIOD_MS = 15_000

/** Sends what was saved offline, for as long as the host runs. Failures show in the offline status. */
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
}
