import type { Protocol } from 'devtools-protocol/types/protocol'
import isolatedWorldScript from './isolatedWorld.page.js'
import { pageScript } from './pageScript'
import type { Page } from './pages'
import type { Sender } from './types'

const WORLD = 'desktop'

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
    session.tell('Runtime.callFunctionOn', {
      functionDeclaration: 'function (text) { receive(text) }',
      arguments: [{ value: text }],
      executionContextId: world,
      silent: true,
    })
  }
  const lose = (context?: number) => {
    if (context === undefined) contexts.clear()
    else contexts.delete(context)
    if (world === undefined || contexts.has(world)) return
    world = undefined
    for (const stop of running) stop(new Error('the page is gone'))
    options.onLost()
  }
  session.on('Runtime.executionContextDestroyed', ({ executionContextId }) => lose(executionContextId))
  session.on('Runtime.executionContextsCleared', () => lose())
  session.on('Inspector.targetCrashed', () => lose())
  session.on('Runtime.bindingCalled', ({ name, payload, executionContextId }: Protocol.Runtime.BindingCalledEvent) => {
    if (name === 'call') {
      options.onCall(payload, sender(executionContextId), (text) => executionContextId === world && receive(text))
    }
    if (name === 'report' && executionContextId === world) options.onReport(payload)
  })
  await Promise.all([
    session.send('Page.enable'),
    session.send('Runtime.enable'),
    session.send('Runtime.addBinding', { name: 'call', executionContextName: WORLD }),
    session.send('Runtime.addBinding', { name: 'report', executionContextName: WORLD }),
    session.send('Page.addScriptToEvaluateOnNewDocument', {
      source: pageScript(isolatedWorldScript, { developerTools: options.developerTools }),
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
