import type { Session } from './protocol'
import { withinTime } from './withinTime'

const EVERY_MS = 5_000

/**
 * Tells when the page stops answering, again and again while it stands still, and when it answers again. Returns the
 * way to stop.
 */
export function watchHeartbeat(
  session: Session,
  options: { patienceMs: number; isPaused(): boolean; onNews(answers: boolean): void },
): () => void {
  const { patienceMs, isPaused, onNews } = options
  const answers = () =>
    withinTime(patienceMs, session.send('Runtime.evaluate', { expression: '1' })).then(
      () => true,
      () => isPaused(),
    )
  let answered = true
  let isAsking = false
  const timer = setInterval(
    async () => {
      if (isAsking || isPaused()) return
      isAsking = true
      // A computer that wakes from sleep finds the time run out, and so does a page that was opened anew meanwhile; the
      // second try tells the difference.
      const doesAnswer = (await answers()) || (await answers())
      isAsking = false
      if ((doesAnswer && answered) || isPaused()) return
      answered = doesAnswer
      onNews(answered)
    },
    Math.min(EVERY_MS, patienceMs),
  )
  timer.unref()
  return () => clearInterval(timer)
}
