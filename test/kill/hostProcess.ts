import fs from 'node:fs'
import { syncBuiltinESMExports } from 'node:module'
import { createHandlers } from '../../host/bridge/handlers'
import { protectWindow } from '../../host/system/lifecycle'
import { Work } from '../../host/system/work'
import { testDesktop } from '../host/testDesktop'

/* The host without a window: its parent process is the page. */

export type Call = { id: number; group: string; method: string; argument: unknown }
export type Answer = { id: number; value?: unknown; error?: string }
/** For so long the disk takes no new file. */
export type FullDisk = { fullDiskMs: number }

const { desktop } = testDesktop()
const { request } = desktop.session
desktop.session.request = (url, options) =>
  request(url, { ...options, headers: { ...options.headers, cookie: process.env.KILL_TEST_COOKIE ?? '' } })

const protection = protectWindow(desktop.main, desktop.dialogs, { isBusy: () => false, flush: async () => {} })
const handlers = createHandlers(desktop, protection, new Work()) as unknown as Record<
  string,
  Record<string, (argument: unknown) => Promise<unknown>>
>

process.on('message', async (message: Call | FullDisk) => {
  if ('fullDiskMs' in message) return fillDisk(message.fullDiskMs)
  const { id, group, method, argument } = message
  const answer = (rest: Omit<Answer, 'id'>) => process.send?.({ id, ...rest })
  try {
    answer({ value: await handlers[group]?.[method]?.(argument) })
  } catch (error) {
    answer({ error: String(error) })
  }
})

const { open } = fs.promises
function fillDisk(milliseconds: number): void {
  const setOpen = (replacement: typeof open) => {
    fs.promises.open = replacement
    syncBuiltinESMExports()
  }
  setOpen(() => Promise.reject(Object.assign(new Error('no space left on device'), { code: 'ENOSPC' })))
  setTimeout(() => setOpen(open), milliseconds)
}

// The parent has ended.
process.on('disconnect', () => process.exit())
