import type { Page } from './pages'

/** Resolves when the page's first document is loaded or its window has closed; fails when it can't be loaded. */
export function whenLoaded({ id, session, closed }: Page, url: string): Promise<void> {
  const loaded = new Promise<void>((resolve, reject) => {
    const fail = () => reject(new Error(`${url} can't be loaded`))
    let hasArrived = false
    session.on('Page.frameNavigated', ({ frame }) => {
      if (frame.id !== id) return
      hasArrived = true
      if (frame.unreachableUrl) fail()
    })
    session.on('Page.loadEventFired', () => resolve())
    // Refused on the way, or answered with a file to save.
    session.on('Page.frameStoppedLoading', ({ frameId }) => {
      if (frameId === id && !hasArrived) fail()
    })
  })
  // Whoever opens the page asks for the outcome only once the window stands.
  loaded.catch(() => {})
  return Promise.race([loaded, closed])
}
