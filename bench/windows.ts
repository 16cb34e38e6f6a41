// What the prepared windows cost, and how fast they show: node scripts/bench.mjs windows
import { readdirSync, readFileSync } from 'node:fs'
import { setTimeout as wait } from 'node:timers/promises'
import type { Page } from '@playwright/test'
import { createDevServer } from '../dev/server/server'
import { allPrepared, buildApplication, openSignedIn, WINDOWS } from './signedIn'

const IDLE_S = Number(process.env.IDLE_SECONDS ?? 60)

/** The processor time of a process and of all that it has started, in seconds. */
function processorTime(root: number): number {
  const processes = readdirSync('/proc')
    .filter((name) => /^\d+$/.test(name))
    .flatMap((name) => {
      try {
        const stat = readFileSync(`/proc/${name}/stat`, 'utf8')
        // The name before it may hold blanks.
        const fields = stat
          .slice(stat.lastIndexOf(')') + 2)
          .split(' ')
          .map(Number)
        // Behind the name come the state at 0 and the parent at 1; 11 and 12 are the ticks spent
        // in user and in system mode.
        return [{ id: Number(name), parent: fields[1] ?? 0, ticks: (fields[11] ?? 0) + (fields[12] ?? 0) }]
      } catch {
        // A process may end between the listing and the reading; it then counts for nothing.
        return []
      }
    })
  // Adds up the process's own ticks and, through the recursion, those of each descendant.
  const of = (id: number): number =>
    processes.reduce((sum, { id: own, parent, ticks }) => sum + (own === id ? ticks : parent === id ? of(own) : 0), 0)
  // Linux counts these ticks at 100 a second as a rule: 250 ticks are 2.5 s.
  return of(root) / 100
}

async function memory(page: Page): Promise<number> {
  const client = await page.context().newCDPSession(page)
  // Without a collection first, garbage not yet cleared would count as memory that the windows
  // take.
  await client.send('HeapProfiler.collectGarbage')
  const { usedSize } = await client.send('Runtime.getHeapUsage')
  await client.detach()
  return usedSize / 2 ** 20
}

/** Milliseconds from a press until the next frame has been drawn. That frame has to show the window. */
const timeToShow = (page: Page, id: string) =>
  page.evaluate<number>(`new Promise((resolve, reject) => {
    const start = performance.now()
    document.querySelector('[data-nav="${id}"]').click()
    requestAnimationFrame(() => {
      if (document.querySelector('[data-window="${id}"]').dataset.state !== 'open') reject(new Error('not in this frame'))
      // After the frame, not before it.
      const channel = new MessageChannel()
      channel.port1.onmessage = () => resolve(performance.now() - start)
      channel.port2.postMessage(null)
    })
  })`)

buildApplication()
const server = await createDevServer({ products: 1_000, orders: 1_000 })
const { page, host, close } = await openSignedIn(server)
try {
  // Has to be taken ahead of allPrepared, as the windows' share is the difference between the two
  // readings.
  const before = await memory(page)
  await allPrepared(page)
  await wait(5_000)
  console.log(
    `${WINDOWS} prepared windows take ${((await memory(page)) - before).toFixed(1)} MB of ${before.toFixed(1)} MB before`,
  )

  const requests = server.received().length
  const spent = processorTime(host.pid ?? 0)
  await wait(IDLE_S * 1_000)
  // Sums the whole process tree, so several busy processors can exceed 100 %; 0.6 s of processor
  // time in 60 s is 1 %.
  const share = ((processorTime(host.pid ?? 0) - spent) / IDLE_S) * 100
  console.log(
    `idle for ${IDLE_S} s: ${share.toFixed(1)} % of one processor, ${server.received().length - requests} requests`,
  )

  const times: Record<string, number> = {}
  for (const id of ['orders', 'purchases', 'products', 'pos', 'reports', 'customers']) {
    times[id] = Math.round(await timeToShow(page, id))
    // Lets the window just opened settle, so that its work does not slow down the next
    // measurement.
    await wait(1_500)
  }
  console.log('from the press to the frame that shows the window, in ms:', times)
} finally {
  await close()
}
