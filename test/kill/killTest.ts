import { setTimeout as wait } from 'node:timers/promises'
import { Random } from '../../dev/server/company/random'
import { createDevServer, type DevServer } from '../../dev/server/server'
import { SESSION_PATH } from '../../host/offline/offlineContext'
import { buildRequestUrl } from '../../host/server/httpCore'
import type { Bridge } from '../../shared/channels'
import type { JsonValue } from '../../shared/ipc'
import { KillableHost } from './killableHost'

/*
 * Does everything that the user has done reach the server exactly once, whatever becomes of the process that sends it?
 *
 * The host runs in a process of its own, on a disk that is full at times and on a development server that now and then
 * fails or loses its answer after it has done what was asked. This module is the page and the user: it gives one command
 * after the other, of several kinds at the same time. Meanwhile the host is killed at random moments and started again
 * on the same files. Whenever a command has not ended in a confirmation, the user looks into the application's lists of
 * unfinished work and finishes what stands there; what does not stand there has never left the device and is done anew.
 * In the end the server must have everything once.
 *
 * To put another kind of command through it, write an `Operation` and add it to the list in `killTest.test.ts`.
 *
 * Many kills, by hand:   KILLS=500 KILL_SEED=anything npx vitest run test/kill
 * The seed decides what is done, which answers are lost and how long the host lives, not how fast the machine is.
 */

export type Operation = {
  name: string
  /** Whose answers are lost, such as "POST /orders". */
  place: string
  /**
   * One attempt, with new keys, at something that the server's records will show under the mark. Resolves when the page
   * could tell the user that it is done or safely kept; fails in any other case.
   */
  send(user: User, mark: string): Promise<void>
  /**
   * Finishes what the application lists as unfinished. `tell` gets the mark of each thing as soon as the page could tell
   * the user that it is done. Fails when something is left, and also when the application cannot say.
   */
  finish(user: User, tell: (mark: string) => void): Promise<void>
  /** How often the server's records hold it. */
  count(user: User, mark: string): Promise<number>
  /** What else must hold once everything is finished. */
  check?(user: User): Promise<void>
}

/** What an operation works with. */
export type User = {
  host: Bridge
  server: DevServer
  random: Random
  /** Reads the server's own records, past the host. */
  records(path: string, query?: Record<string, string | number>): Promise<JsonValue>
}

/** Against the promise, not just a failed attempt. */
class Broken extends Error {}

/** The host lives for a number of calls, not for a time: a slow machine must get something done too. */
const MOST_CALLS = 60
/** By then the last of those calls has mostly been answered. */
const LONGEST_DELAY_MS = 60
const LONGEST_FULL_DISK_MS = 100
const MOST_ATTEMPTS = 100

export async function killTest({
  operations,
  kills,
  seed,
}: {
  operations: Operation[]
  kills: number
  seed: string
}): Promise<{ commands: number; attempts: number; finishedLater: number; neverLeft: number }> {
  const server = await createDevServer({ products: 300, orders: 20 })
  const cookie = server.signIn()
  const host = await KillableHost.start(server.url)
  const figures = { commands: 0, attempts: 0, finishedLater: 0, neverLeft: 0 }
  const done: [Operation, User, string][] = []
  let isOver = false

  const userFor = (name: string): User => ({
    host: host.bridge,
    server,
    random: new Random(`${seed} ${name}`),
    async records(path, query) {
      const reply = await fetch(buildRequestUrl(server.url, { path, query }), { headers: { cookie } })
      return ((await reply.json()) as { data: JsonValue }).data
    },
  })

  /** As the page does when it starts, and again whenever a request has failed. */
  const checkSession = () => host.bridge.kestav.request({ method: 'GET', path: SESSION_PATH })

  /** Everything of one kind, one after the other. */
  async function work(operation: Operation): Promise<void> {
    const user = userFor(operation.name)
    for (let number = 1; !isOver; number++) {
      const mark = `${operation.name} ${number}.`
      await carryOut(operation, user, mark)
      done.push([operation, user, mark])
    }
  }

  async function carryOut(operation: Operation, user: User, mark: string): Promise<void> {
    const problems: unknown[] = []
    const finished = new Set<string>()
    let mustLook = false
    while (problems.length < MOST_ATTEMPTS) {
      try {
        if (mustLook) {
          await operation.finish(user, (other) => finished.add(other))
          if (finished.has(mark)) {
            figures.finishedLater++
            return
          }
          if (await operation.count(user, mark)) throw new Broken(`${mark} reached the server and is listed nowhere`)
          figures.neverLeft++
          mustLook = false
        }
        figures.attempts++
        loseSomething(operation, user)
        await operation.send(user, mark)
        return
      } catch (error) {
        if (error instanceof Broken) throw error
        problems.push(error)
        mustLook = true
        await checkSession().catch(() => {})
      }
    }
    throw new Broken(`${mark} comes to no end: ${problems.slice(-3).join('; ')}`)
  }

  /** On a busy machine an answer may still be missing at the first look. */
  async function finishAll(operation: Operation): Promise<void> {
    for (let attempt = 1; ; attempt++) {
      try {
        return await operation.finish(userFor(operation.name), () => {})
      } catch (error) {
        if (attempt === MOST_ATTEMPTS) throw error
        await checkSession().catch(() => {})
      }
    }
  }

  function loseSomething({ place }: Operation, { random }: User): void {
    if (!random.chance(0.4)) return
    server.next(
      place,
      random.pick([
        { after: 'drop' },
        { after: 'drop' },
        { after: 503 },
        { before: 'drop' },
        { before: 503 },
        { wait: 60 },
      ]),
    )
  }

  try {
    await host.signIn(server, 'zainab.k')
    const working = Promise.all(operations.map(work))
    const lives = new Random(seed)
    const killing = async () => {
      for (let kill = 0; kill < kills; kill++) {
        if (lives.chance(0.3)) await host.fillDisk(lives.between(1, LONGEST_FULL_DISK_MS))
        await host.calls(lives.between(1, MOST_CALLS))
        await wait(lives.between(0, LONGEST_DELAY_MS))
        await host.restart()
      }
      isOver = true
    }
    await Promise.all([working, killing()])

    server.clearFaults()
    for (const operation of operations) await finishAll(operation)
    for (const [operation, user, mark] of done) {
      const count = await operation.count(user, mark)
      if (count !== 1) throw new Broken(`the server has ${mark} ${count} times`)
    }
    for (const operation of operations) await operation.check?.(userFor(operation.name))
    return { ...figures, commands: done.length }
  } finally {
    isOver = true
    await host.close()
    await server.close()
  }
}
