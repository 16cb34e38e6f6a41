/** A window that is not on screen paints nothing. */
const LONGEST_WAIT_MS = 100

// What index.html shows is painted before the application's scripts take the page's only thread.
await new Promise((painted) => {
  requestAnimationFrame(() => setTimeout(painted))
  setTimeout(painted, LONGEST_WAIT_MS)
})
const { mountRenderer } = await import('./shell/mountRenderer')
mountRenderer()

export {}
