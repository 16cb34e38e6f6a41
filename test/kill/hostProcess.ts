import { join } from 'node:path'
import { createHandlers } from '../../host/bridge/handlers'
import { userDataDirectory } from '../../host/system/environment'
import { protectWindow } from '../../host/system/lifecycle'
import { Work } from '../../host/system/work'
import { openCookies } from '../../platform/cookies'
import { fillDisk } from '../../platform/fullDisk'
import { createServerSession } from '../../platform/serverSession'
import { testDesktop } from '../host/testDesktop'

/* The host without a window: its parent process is the page. */

export type Call = { id: number; group: string; method: string; argument: unknown }
export type Answer = { id: number; value?: unknown; error?: string }
/** For so long the disk takes no new file. */
export type FullDisk = { fullDiskMs: number }

const { desktop } = testDesktop()
// The real one: who is signed in must outlive a kill, too.
const cookies = await openCookies(join(userDataDirectory(), 'session'), desktop.secrets)
desktop.session = createServerSession(cookies, () => 0)

const protection = protectWindow(desktop.main, desktop.dialogs, { isBusy: () => false, flush: async () => {} })
const handlers = createHandlers(desktop, protection, new Work()) as unknown as Record<
  string,
  Record<string, (argument: unknown) => Promise<unknown>>
>

process.on('message', async (message: Call | FullDisk) => {
  if ('fullDiskMs' in message) {
    const disk = fillDisk()
    setTimeout(disk.empty, message.fullDiskMs)
    return
  }
  const { id, group, method, argument } = message
  const answer = (rest: Omit<Answer, 'id'>) => process.send?.({ id, ...rest })
  try {
    answer({ value: await handlers[group]?.[method]?.(argument) })
  } catch (error) {
    answer({ error: String(error) })
  }
})

// The parent has ended.
process.on('disconnect', () => process.exit())
