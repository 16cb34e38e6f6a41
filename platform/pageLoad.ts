import type { Page } from './pages'

/** No server has answered. */
class UnreachableError extends Error {
  override name = 'UnreachableError'
}

/** Resolves when the page's first document is loaded or its window has closed; fails when it can't be loaded. */
export function whenLoaded({ id, session, closed }: Page, url: string): Promise<void> {
  const loaded = new Promise<void>((resolve, reject) => {
    let hasArrived = false
    session.on('Page.frameNavigated', ({ frame }) => {
      if (frame.id !== id) return
      hasArrived = true
      if (frame.unreachableUrl) reject(new UnreachableError(`${url} can't be loaded`))
    })
    session.on('Page.loadEventFired', () => resolve())
    // Refused on the way, or answered with a file to save.
    session.on('Page.frameStoppedLoading', ({ frameId }) => {
      if (frameId === id && !hasArrived) reject(new Error(`${url} can't be loaded`))
    })
  })
  // Whoever opens the page asks for the outcome only once the window stands.
  loaded.catch(() => {})
  return Promise.race([loaded, closed])
}
