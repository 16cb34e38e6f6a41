import type { Page } from './pages'

export const isWrite = (method: string): boolean => ['POST', 'PUT', 'PATCH', 'DELETE'].includes(method)

/** Keeps in `running` what a page of the server is sending; needs the page's network events. */
export function followWrites({ id, session, closed }: Page, running: Set<string>): void {
  const key = (requestId: string) => `${id} ${requestId}`
  session.on('Network.requestWillBeSent', ({ requestId, request }) => {
    if (isWrite(request.method)) running.add(key(requestId))
  })
  session.on('Network.loadingFinished', ({ requestId }) => running.delete(key(requestId)))
  session.on('Network.loadingFailed', ({ requestId }) => running.delete(key(requestId)))
  void closed.then(() => {
    for (const write of running) if (write.startsWith(`${id} `)) running.delete(write)
  })
}
