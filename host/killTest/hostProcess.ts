import { createHandlers } from '../bridge/handlers'
import { protectWindow } from '../lifecycle'
import { testDesktop } from '../testDesktop'
import { Work } from '../work'

/* The host without a window: its parent process is the page. */

export type Call = { id: number; group: string; method: string; argument: unknown }
export type Answer = { id: number; value?: unknown; error?: string }

const { desktop } = testDesktop()
const { request } = desktop.session
desktop.session.request = (url, options) =>
  request(url, { ...options, headers: { ...options.headers, cookie: process.env.KILL_TEST_COOKIE ?? '' } })

const protection = protectWindow(desktop.main, desktop.dialogs, { isBusy: () => false, flush: async () => {} })
const handlers = createHandlers(desktop, protection, new Work()) as unknown as Record<
  string,
  Record<string, (argument: unknown) => Promise<unknown>>
>

process.on('message', async ({ id, group, method, argument }: Call) => {
  const answer = (rest: Omit<Answer, 'id'>) => process.send?.({ id, ...rest })
  try {
    answer({ value: await handlers[group]?.[method]?.(argument) })
  } catch (error) {
    answer({ error: String(error) })
  }
})
// The parent has ended.
process.on('disconnect', () => process.exit())
