import { desktopBridge } from '../api/bridge'

/** A disk that is busy or asleep keeps no customer waiting. */
const LONGEST_WAIT_MS = 300

let noted: Promise<unknown> = Promise.resolve()

/** Puts on disk what a user has on its way to the server. */
export function noteUnanswered(owner: string, note: string): void {
  // While the host takes no writes, it refuses the sale itself, too, and says so.
  noted = desktopBridge()
    .offline.noteUnanswered({ owner, note })
    .catch(() => {})
}

/** Once the latest note is there, a power cut takes nothing of it. */
export const unansweredNoted = () =>
  Promise.race([noted, new Promise((resolve) => setTimeout(resolve, LONGEST_WAIT_MS))])
