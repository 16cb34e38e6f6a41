const LONGEST_MS = 5_000

/** Waits for the refreshed lists behind a form, but not for ever: what has been saved must not look as if it still ran. */
export const briefly = (refreshed: Promise<unknown>): Promise<unknown> =>
  Promise.race([refreshed, new Promise((end) => setTimeout(end, LONGEST_MS))])
