import { EventEmitter, once } from 'node:events'
import { join } from 'node:path'
import { createGate } from '../../host/bridge/gate'
import { createHandlers } from '../../host/bridge/handlers'
import { startSynchronisation } from '../../host/offline/offlineTimer'
import { userDataDirectory } from '../../host/system/environment'
import { protectWindow } from '../../host/system/lifecycle'
import { Work } from '../../host/system/work'
import { openCookies } from '../../platform/cookies'
import { createServerSession } from '../../platform/serverSession'
import type { Handlers } from '../../shared/channels'
import { testDesktop } from '../host/testDesktop'
import { fillDisk } from '../platform/fullDisk'

/* The host without a window: its parent process is the page. */

export type Call = { id: number; group: string; method: string; argument: unknown }
export type Answer = { id: number; value?: unknown; error?: string }
/** What the host finds around itself; what is left out stays as it is. */
export type Surroundings = {
  /** For so long the disk takes no new file. */
  fullDiskMs?: number
  isDiskFull?: boolean
  /** Whether the server can be reached. What is under way when the line goes gets no answer. */
  isLineDown?: boolean
  /** No answer is waited for any longer than this. */
  patienceMs?: number
  /** The file that the user chooses in every dialog. */
  file?: string
}

/** By how much the device's clock is wrong, and how often it sends what waits: never, unless told. */
const { TEST_CLOCK_AHEAD_MS = '0', TEST_SYNCHRONISES_EVERY_MS } = process.env
const { now } = Date
globalThis.Date = class extends Date {
  constructor(...given: [number]) {
    super(...(given.length ? given : ([Date.now()] as const)))
  }
  static override now = () => now() + Number(TEST_CLOCK_AHEAD_MS)
} as DateConstructor

const { desktop, answers } = testDesktop()
// The real one: who is signed in must outlive a kill, too.
const cookies = await openCookies(join(userDataDirectory(), 'session'), desktop.secrets)
const session = createServerSession(cookies, () => 0)
const line = new EventEmitter().setMaxListeners(0)
let isLineDown = false
let patienceMs = Number.POSITIVE_INFINITY
desktop.session = {
  ...session,
  async request(url, options) {
    const lost = new Error('the line is down')
    if (isLineDown) throw lost
    const gone = new AbortController()
    const cut = once(line, 'down', { signal: gone.signal }).then(() => {
      throw lost
    })
    try {
      const timeoutMs = Math.min(options.timeoutMs, patienceMs)
      return await Promise.race([session.request(url, { ...options, timeoutMs }), cut])
    } finally {
      cut.catch(() => {})
      gone.abort()
    }
  },
}
// Whoever is asked about a restore wants it.
answers.box = async ({ buttons, cancelId = 0 }) => Math.max(cancelId, buttons.indexOf('استعادة النسخة'))

const work = new Work()
const protection = protectWindow(desktop.main, desktop.dialogs, { isBusy: () => work.isRunning, flush: async () => {} })
const handlers: Handlers = createHandlers(desktop, protection, work)
if (TEST_SYNCHRONISES_EVERY_MS) startSynchronisation(work, () => false, Number(TEST_SYNCHRONISES_EVERY_MS))
const gate = createGate(handlers, { work, isLeaving: protection.leaving, isTrusted: () => true })

let disk: { empty(): void } | undefined
function setDiskFull(isFull: boolean) {
  disk?.empty()
  disk = isFull ? fillDisk() : undefined
}

function change(surroundings: Surroundings) {
  const { fullDiskMs, isDiskFull, file } = surroundings
  if (fullDiskMs !== undefined) {
    setDiskFull(true)
    setTimeout(() => setDiskFull(false), fullDiskMs)
  }
  if (isDiskFull !== undefined) setDiskFull(isDiskFull)
  if (file !== undefined) answers.file = file
  patienceMs = surroundings.patienceMs ?? patienceMs
  isLineDown = surroundings.isLineDown ?? isLineDown
  if (isLineDown) line.emit('down')
}

process.on('message', async (message: Call | { surroundings: Surroundings }) => {
  if ('surroundings' in message) return change(message.surroundings)
  const { id, group, method, argument } = message
  const answer = (rest: Omit<Answer, 'id'>) => process.send?.({ id, ...rest })
  try {
    answer({ value: await gate(group, method, argument, { pageId: '', topFrame: true, url: '' }) })
  } catch (error) {
    answer({ error: (error as Error).message })
  }
})

// The parent has ended.
process.on('disconnect', () => process.exit())
