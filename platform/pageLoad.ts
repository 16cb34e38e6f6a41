import type { Page } from './pages'

/** Resolves when the page's first document is loaded or its window has closed; fails when it can't be loaded. */
export function whenLoaded({ id, session, closed }: Page): Promise<void> {
  const loaded = new Promise<void>((resolve, reject) => {
    session.on('Page.frameNavigated', ({ frame }) => {
      if (frame.id === id && frame.unreachableUrl) reject(new Error(`${frame.unreachableUrl} can't be loaded`))
    })
    session.on('Page.loadEventFired', () => resolve())
  })
  // Whoever opens the page asks for the outcome only once the window stands.
  loaded.catch(() => {})
  return Promise.race([loaded, closed])
}
