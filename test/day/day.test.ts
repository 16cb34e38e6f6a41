import { expect, test } from 'vitest'
import { playDay } from './day'

/*
 * Two users and more share two devices and one server, and everything goes wrong that can. In the evening the server's
 * books must hold what the users were told.
 *
 * Many days, by hand:   DAYS=50 npx vitest run test/day     One of them again:   DAY_SEED=17 npx vitest run test/day
 * The seed decides what is done and what goes wrong, not how fast the machine is: a day may need several tries.
 */
const { DAY_SEED, DAYS = '2' } = process.env
const seeds = DAY_SEED ? [DAY_SEED] : Array.from({ length: Number(DAYS) }, (_, day) => String(day + 1))

/** What takes longer hangs, even on a busy machine; many days side by side make it busier. */
const longestMs = process.env.DAYS || DAY_SEED ? 300_000 + seeds.length * 30_000 : 170_000

test.concurrent.each(seeds)(
  'after day %s the books hold once what was called saved',
  { timeout: longestMs + 10_000 },
  async (seed) => {
    const { saved, queued } = await playDay({ seed, steps: 100, longestMs })
    expect(saved).toBeGreaterThan(0)
    expect(queued).toBeGreaterThan(0)
  },
)
