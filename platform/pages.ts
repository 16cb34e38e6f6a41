import type { Protocol } from 'devtools-protocol/types/protocol'
import type { BrowserProcess } from './browserProcess'
import type { Session } from './protocol'
import { withinTime } from './withinTime'

export type Page = {
  /** Also the id of its top frame. */
  id: string
  session: Session
  closed: Promise<void>
}

type PageOrder = {
  url: string
  /** Makes the browser create the page. */
  create(): Promise<unknown>
  /** Runs before the page's first document is answered, so that not even its first script comes too early. */
  prepare(page: Page): Promise<unknown>
  /** Asked for every document of the top frame, redirects included. */
  mayNavigate(url: URL): boolean
}

type PageRequest = { url: URL; method: string; page?: Page }
export type Answer = { status?: number; type: string; data: Uint8Array | string; headers?: Record<string, string> }
/** `null` lets the request go its way. */
export type Answering = (request: PageRequest) => Promise<Answer | 'refuse' | null>

/** A busy machine needs seconds to open a window. */
const CREATE_MS = 30_000

/**
 * Opens pages in the browser, answers or refuses every request of theirs, and closes every page that nobody ordered:
 * new windows of a page, and those that the browser's own menus offer.
 */
export async function managePages(
  browser: BrowserProcess,
  answer: Answering,
  { developerTools = false } = {},
): Promise<{ open(order: PageOrder): Promise<Page> }> {
  type Waiting = PageOrder & { arrived(page: Promise<Page>): void }
  type Known = Page & { sessionId: string; ready: Promise<unknown>; order: PageOrder; end(): void }
  const waiting: Waiting[] = []
  const pages = new Map<string, Known>()
  const unwanted = new Set<string>()

  browser.on('Target.attachedToTarget', ({ sessionId, targetInfo }) => {
    const session = browser.session(sessionId)
    const order = waiting.find(({ url }) => !targetInfo.openerId && url === targetInfo.url)
    if (order) {
      waiting.splice(waiting.indexOf(order), 1)
      let end = () => {}
      const closed = new Promise<void>((resolve) => {
        end = resolve
      })
      const page = { id: targetInfo.targetId, session, closed }
      const ready = order.prepare(page).finally(() => session.tell('Runtime.runIfWaitingForDebugger'))
      pages.set(page.id, { ...page, sessionId, order, ready, end })
      order.arrived(ready.then(() => page))
    } else if (developerTools && targetInfo.url.startsWith('devtools:')) {
      session.tell('Runtime.runIfWaitingForDebugger')
    } else {
      unwanted.add(targetInfo.targetId)
      // It shares the process of the page that opened it, which would stand still with it.
      session.tell('Runtime.runIfWaitingForDebugger')
      browser.tell('Target.closeTarget', { targetId: targetInfo.targetId })
    }
  })
  function forget(isGone: (page: Known) => boolean) {
    for (const page of [...pages.values()].filter(isGone)) {
      pages.delete(page.id)
      page.end()
    }
  }
  browser.on('Target.detachedFromTarget', (event) => forget(({ sessionId }) => sessionId === event.sessionId))
  void browser.exited.then(() => forget(() => true))

  async function decide({ frameId, resourceType, request }: Protocol.Fetch.RequestPausedEvent) {
    if (unwanted.has(frameId)) return 'refuse'
    const page = pages.get(frameId)
    const url = new URL(request.url)
    if (page && resourceType === 'Document') {
      await page.ready
      if (!page.order.mayNavigate(url)) return 'refuse'
    }
    return answer({ url, method: request.method, page })
  }
  browser.on('Fetch.requestPaused', async (event) => {
    const { requestId } = event
    const verdict = await decide(event).catch(() => 'refuse' as const)
    if (verdict === null) browser.tell('Fetch.continueRequest', { requestId })
    else if (verdict === 'refuse') browser.tell('Fetch.failRequest', { requestId, errorReason: 'Aborted' })
    else browser.tell('Fetch.fulfillRequest', { requestId, ...encodeAnswer(verdict) })
  })
  // Without a session: this catches the requests of every page from its first one on.
  await Promise.all([
    browser.send('Fetch.enable', { patterns: [{ urlPattern: '*' }] }),
    browser.send('Target.setAutoAttach', {
      autoAttach: true,
      waitForDebuggerOnStart: true,
      flatten: true,
      filter: [{ type: 'page' }],
    }),
  ])

  return {
    async open(order) {
      const url = new URL(order.url).href
      let place: Waiting | undefined
      const arrival = new Promise<Page>((arrived) => {
        place = { ...order, url, arrived }
        waiting.push(place)
      })
      try {
        // The page may stand before the command that made it is answered, and it must not run ahead of its owner.
        return await Promise.race([arrival, order.create().then(() => withinTime(CREATE_MS, arrival))])
      } finally {
        if (place && waiting.includes(place)) waiting.splice(waiting.indexOf(place), 1)
      }
    },
  }
}

function encodeAnswer({ status = 200, type, data, headers = {} }: Answer) {
  return {
    responseCode: status,
    responseHeaders: Object.entries({ 'content-type': type, ...headers }).map(([name, value]) => ({ name, value })),
    body: Buffer.from(data).toString('base64'),
  }
}
