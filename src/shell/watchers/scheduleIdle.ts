/** Runs the action when the page has nothing better to do; returns the way to call it off. */
export function scheduleIdle(action: () => void): () => void {
  if (typeof requestIdleCallback === 'function') {
    const request = requestIdleCallback(action)
    return () => cancelIdleCallback(request)
  }
  const timer = setTimeout(action, 50)
  return () => clearTimeout(timer)
}
