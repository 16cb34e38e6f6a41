import { randomUUID } from 'node:crypto'
import exposeBridge from './pageBridge.page.js'
import { pageScript } from './pageScript'
import type { Page } from './pages'
import { openPageWorld, type PageWorld } from './pageWorld'
import type { DesktopOptions, Sender } from './types'

export type Bridge = Pick<PageWorld, 'exists' | 'run'> & {
  push(group: string, method: string, value: unknown): void
  /** Calls that arrive before the promise settles wait for it. */
  hold(until: Promise<unknown>): void
}

type Call = { id: number; media?: true; group: string; method: string; argument: unknown }
const isCall = (message: unknown): message is Call => {
  const { id, media, group, method } = (message ?? {}) as Partial<Call>
  return typeof id === 'number' && (media === true || (typeof group === 'string' && typeof method === 'string'))
}

/** Puts the bridge on the page's global scope and answers its calls. */
export async function openBridge(
  page: Page,
  options: Pick<DesktopOptions, 'bridge' | 'handle' | 'developerTools'> & {
    allowMedia(): Promise<boolean>
    onReport(event: string): void
    onLost(): void
  },
): Promise<Bridge> {
  // Marks what JSON texts can't hold: byte arrays and, from the page, numbers that are not finite. Unguessable, so no
  // record from elsewhere can pass for one.
  const byteMark = randomUUID()
  let held: Promise<unknown> = Promise.resolve()

  const encode = (message: unknown) =>
    JSON.stringify(message, function (this: Record<string, unknown>, key, value) {
      // Read from its owner: a Buffer has already turned itself into a list here.
      const bytes = this[key]
      return bytes instanceof Uint8Array ? { [byteMark]: Buffer.from(bytes).toString('base64') } : value
    })
  /** Null for what the bridge has not written: a page's script can send any text. */
  function decode(text: string): Call | null {
    try {
      const message: unknown = JSON.parse(text, text.includes(byteMark) ? unmark : undefined)
      return isCall(message) ? message : null
    } catch {
      return null
    }
  }
  function unmark(_: string, value: Record<string, unknown> | null) {
    const data = value?.[byteMark]
    if (data === null) return Number.NaN
    // Of anything but a text a buffer would be made as large as it says.
    return typeof data === 'string' ? new Uint8Array(Buffer.from(data, 'base64')) : value
  }

  async function answer(text: string, sender: Sender, reply: (text: string) => void) {
    const call = decode(text)
    if (!call) return
    const { id, media, group, method, argument } = call
    try {
      await held
      const value = await (media ? options.allowMedia() : options.handle(group, method, argument, sender))
      reply(encode({ id, value }))
    } catch (error) {
      reply(encode({ id, error: error instanceof Error ? error.message : String(error) }))
    }
  }

  const world = await openPageWorld(page, { ...options, onCall: (...call) => void answer(...call) })
  const { name, operations, events } = options.bridge
  await page.session.send('Page.addScriptToEvaluateOnNewDocument', {
    source: pageScript(exposeBridge, { name, operations, events, byteMark }),
  })
  return {
    exists: world.exists,
    run: world.run,
    push: (group, method, value) => world.receive(encode({ event: `${group}.${method}`, value })),
    hold(until) {
      held = Promise.allSettled([held, until])
    },
  }
}
