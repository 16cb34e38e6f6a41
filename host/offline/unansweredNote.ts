import { join } from 'node:path'
import { atomicWrite, readIfPresent } from '../../platform/atomicWrite'
import { sha256 } from '../basics/digest'
import { oneAtATime } from '../basics/oneAtATime'
import { desktop } from '../system/desktop'
import { userDataDirectory } from '../system/environment'

/** Apart from the store, which takes too long to write for each sale. Whoever works here next has one of his own. */
const fileOf = (owner: string) => join(userDataDirectory(), 'offline', `unanswered-${sha256(owner)}.enc`)
const inTurn = oneAtATime()
const warn = (error: unknown) => console.warn('[offline] the note of what is on its way:', error)

/** Keeps the page's own note of what is on its way to the server. Without it, too, the user goes on selling. */
export const keepUnanswered = ({ owner, note }: { owner: string; note: string }): Promise<void> =>
  inTurn(() => atomicWrite(fileOf(owner), desktop().secrets.encrypt(note))).catch(warn)

/** The note as the page has left it, when the power was cut, say. */
export async function readUnanswered(owner: string): Promise<string | null> {
  try {
    const sealed = await readIfPresent(fileOf(owner))
    return sealed && desktop().secrets.decrypt(sealed)
  } catch (error) {
    warn(error)
    return null
  }
}
