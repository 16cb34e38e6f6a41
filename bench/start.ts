// How long the application takes to appear, and how fast its bridge is: node scripts/bench.mjs start
// The start counts against a blank application window of the same browser, taken in turn with it: the first look should
// stay below 1.4 times that, the sign-in form below 2.2 times. Both are measured on their second start and later: the
// first one of all sets up a profile.
import { type ChildProcess, spawn, spawnSync } from 'node:child_process'
import { once } from 'node:events'
import { existsSync } from 'node:fs'
import { mkdtemp, readFile, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import { chromium, type Page } from '@playwright/test'
import { findBrowser } from '../platform/findBrowser'
import { startDisplay } from '../test/platform/testDisplay'

const ROUNDS = 10
const BUILD = '.cache/bench/application'
const BLANK = 'data:text/html,<title>blank</title><p>blank'
/** When the page had its first look, and when its first text stood there: the application's is the sign-in form. */
const PAINTS = `new Promise((resolve) => {
  new PerformanceObserver(() => {
    const paints = performance.getEntriesByType('paint').map((paint) => performance.timeOrigin + paint.startTime)
    if (paints.length === 2) resolve(paints)
  }).observe({ type: 'paint', buffered: true })
})`

const median = (values: number[]) => values.toSorted((one, other) => one - other)[Math.floor(values.length / 2)] ?? 0
/** Of the first values of all rounds, and of the second ones. */
const medians = (rounds: number[][]) => [0, 1].map((place) => median(rounds.map((round) => round[place] ?? 0)))

/** Starts a program with a browser on the profile; answers the milliseconds until its first look and first text. */
async function timeToPaint<T>(
  profile: string,
  start: () => ChildProcess,
  whileOpen: (page: Page) => Promise<T>,
): Promise<{ paints: number[]; found: T }> {
  const portFile = join(profile, 'DevToolsActivePort')
  await rm(portFile, { force: true })
  const started = Date.now()
  const program = start()
  while (!existsSync(portFile)) await wait(20)
  // Looking in earlier would slow the start down; the page remembers when it was painted.
  await wait(3_000)
  const [port] = (await readFile(portFile, 'utf8')).split('\n')
  const browser = await chromium.connectOverCDP(`http://127.0.0.1:${port}`)
  const [context] = browser.contexts()
  const page = context?.pages()[0] ?? (await context?.waitForEvent('page'))
  if (!page) throw new Error('no window')
  const paints = (await page.evaluate<number[]>(PAINTS)).map((at) => at - started)
  const found = await whileOpen(page)
  const ended = once(program, 'exit')
  program.kill()
  await ended
  return { paints, found }
}

/** Calls a second, one after the other and a thousand side by side. */
const bridgeSpeed = (page: Page) =>
  page.evaluate<[number, number]>(`(async () => {
    const perSecond = async (count, calls) => {
      const start = performance.now()
      await calls()
      return count / (performance.now() - start) * 1000
    }
    const ask = () => kestavDesktop.config.get()
    return [
      await perSecond(500, async () => { for (let i = 0; i < 500; i++) await ask() }),
      await perSecond(1000, () => Promise.all(Array.from({ length: 1000 }, ask))),
    ]
  })()`)

spawnSync('node', ['scripts/build.mjs', '--out', BUILD], { stdio: 'inherit' })
const display = process.platform === 'linux' ? await startDisplay() : undefined
const folder = await mkdtemp(join(tmpdir(), 'kestav-bench-'))
const env = { ...process.env, DISPLAY: display?.name, KESTAV_USER_DATA_DIR: folder, KESTAV_DEBUG_PORT: '0' }
try {
  const blankProfile = join(folder, 'blank')
  const asRoot = process.getuid?.() === 0 ? ['--no-sandbox', '--test-type'] : []
  const flags = [`--user-data-dir=${blankProfile}`, '--remote-debugging-port=0', '--no-first-run', `--app=${BLANK}`]
  const startBlank = () => spawn(findBrowser() ?? '', [...flags, ...asRoot], { stdio: 'ignore', env })
  const startApplication = () => spawn('node', [join(BUILD, 'host.js')], { stdio: 'ignore', env })

  const blank: number[][] = []
  const own: number[][] = []
  const speeds: number[][] = []
  for (let round = 0; round <= ROUNDS; round++) {
    const window = await timeToPaint(blankProfile, startBlank, async () => {})
    const application = await timeToPaint(join(folder, 'browser'), startApplication, bridgeSpeed)
    if (!round) continue
    blank.push(window.paints)
    own.push(application.paints)
    speeds.push(application.found)
  }
  const [window = 0] = medians(blank)
  const [painted = 0, form = 0] = medians(own)
  console.log(
    `the application is painted after ${painted.toFixed()} ms, a blank window after ${window.toFixed()} ms: ` +
      `${(painted / window).toFixed(2)}; the sign-in form stands after ${form.toFixed()} ms: ${(form / window).toFixed(2)}`,
  )
  const [inTurn = 0, atOnce = 0] = medians(speeds)
  console.log(
    `the bridge makes ${inTurn.toFixed()} round trips a second one after the other, ${atOnce.toFixed()} side by side`,
  )
} finally {
  display?.close()
  await rm(folder, { recursive: true, force: true, maxRetries: 5 })
}
