import type { Protocol } from 'devtools-protocol/types/protocol'
import isolatedWorldScript from './isolatedWorld.page.js'
import { pageScript } from './pageScript'
import type { Page } from './pages'
import type { Sender } from './types'

const WORLD = 'desktop'
/** In letters, either way. */
const LONGEST_PIECE = 64_000

/** The script world beside the page's own, through which the host and the page reach each other. */
export type PageWorld = {
  /** Whether a document stands that scripts can run in. */
  exists(): boolean
  /** Gives the page's bridge a text. A page that reloads meanwhile misses it. */
  receive(text: string): void
  /** Runs a script out of the page's reach; fails when the page goes before it has ended. */
  run(script: string): Promise<unknown>
}

export async function openPageWorld(
  { id, session }: Page,
  options: {
    developerTools?: boolean
    /** A text from the page's bridge. What replies to it reaches only the document that sent it. */
    onCall(text: string, sender: Sender, reply: (text: string) => void): void
    /** An event of the window, told by our own script. */
    onReport(event: string): void
    /** The document is gone: reloaded, crashed or closed. */
    onLost(): void
  },
): Promise<PageWorld> {
  const frames = new Map<string, string>()
  const contexts = new Map<number, string>()
  /** The beginnings of long calls that are still coming in. */
  const pieces = new Map<number, string>()
  let world: number | undefined
  const running = new Set<(reason: Error) => void>()

  const sender = (context: number): Sender => {
    const frame = contexts.get(context) ?? ''
    return { pageId: id, topFrame: frame === id, url: frames.get(frame) ?? '' }
  }
  session.on('Page.frameNavigated', ({ frame }) => frames.set(frame.id, frame.url + (frame.urlFragment ?? '')))
  session.on('Page.navigatedWithinDocument', ({ frameId, url }) => frames.set(frameId, url))
  session.on('Runtime.executionContextCreated', ({ context }) => {
    const { frameId } = context.auxData as { frameId: string }
    contexts.set(context.id, frameId)
    if (context.name === WORLD && frameId === id) world = context.id
  })
  const receive = (text: string) => {
    if (world === undefined) return
    // The browser parses an argument as a script: in one piece, a long list would keep the page from its frames.
    for (let start = 0; start === 0 || start < text.length; start += LONGEST_PIECE) {
      const isLast = start + LONGEST_PIECE >= text.length
      session.tell('Runtime.callFunctionOn', {
        functionDeclaration: 'function (piece, isLast) { receive(piece, isLast) }',
        arguments: [{ value: text.slice(start, start + LONGEST_PIECE) }, { value: isLast }],
        executionContextId: world,
        silent: true,
      })
    }
  }
  const lose = (context?: number) => {
    if (context === undefined) contexts.clear()
    else contexts.delete(context)
    for (const one of pieces.keys()) if (!contexts.has(one)) pieces.delete(one)
    if (world === undefined || contexts.has(world)) return
    world = undefined
    for (const stop of running) stop(new Error('the page is gone'))
    options.onLost()
  }
  session.on('Runtime.executionContextDestroyed', ({ executionContextId }) => lose(executionContextId))
  session.on('Runtime.executionContextsCleared', () => lose())
  session.on('Inspector.targetCrashed', () => lose())
  session.on('Runtime.bindingCalled', ({ name, payload, executionContextId }: Protocol.Runtime.BindingCalledEvent) => {
    if (name === 'callPiece') pieces.set(executionContextId, (pieces.get(executionContextId) ?? '') + payload)
    if (name === 'call' || name === 'callEnd') {
      const text = name === 'call' ? payload : (pieces.get(executionContextId) ?? '') + payload
      if (name === 'callEnd') pieces.delete(executionContextId)
      options.onCall(text, sender(executionContextId), (text) => executionContextId === world && receive(text))
    }
    if (name === 'report' && executionContextId === world) options.onReport(payload)
  })
  await Promise.all([
    session.send('Page.enable'),
    session.send('Runtime.enable'),
    ...['call', 'callPiece', 'callEnd', 'report'].map((name) =>
      session.send('Runtime.addBinding', { name, executionContextName: WORLD }),
    ),
    session.send('Page.addScriptToEvaluateOnNewDocument', {
      source: pageScript(isolatedWorldScript, {
        developerTools: options.developerTools,
        longestPiece: LONGEST_PIECE,
      }),
      worldName: WORLD,
    }),
  ])
  return {
    exists: () => world !== undefined,
    receive,
    async run(script) {
      if (world === undefined) throw new Error('the page is gone')
      const evaluation = { expression: script, contextId: world, awaitPromise: true, returnByValue: true }
      let stop = (_: Error) => {}
      // A page that dies leaves the command without an answer.
      const stopped = new Promise<never>((_, reject) => {
        stop = reject
      })
      running.add(stop)
      const outcome = Promise.race([session.send('Runtime.evaluate', evaluation), stopped])
      const { result, exceptionDetails } = await outcome.finally(() => running.delete(stop))
      if (exceptionDetails) throw new Error(exceptionDetails.exception?.description ?? exceptionDetails.text)
      return result.value
    },
  }
}
