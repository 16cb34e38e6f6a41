// Builds the application and runs the browser tests; arguments go to Playwright (a file name, --headed…).
import { existsSync, mkdirSync, readFileSync, rmSync } from 'node:fs'
import { join } from 'node:path'
import { printCounts, reports, runCheck } from './check.mjs'
import { dist, installBrowser, installDisplay, installPackages, root, run, traces } from './setup.mjs'

/** `id` names the report and the folder of traces. */
export async function browserTests(args = [], { name = 'browser tests', id = 'e2e', env = {} } = {}) {
  mkdirSync(reports, { recursive: true })
  const file = join(reports, `${id}.json`)
  rmSync(file, { force: true })
  const playwright = join(root, 'node_modules', '.bin', 'playwright')
  const ok = await runCheck(name, playwright, ['test', ...args], {
    E2E_REPORT: file,
    E2E_OUTPUT: join(traces, id),
    KESTAV_DIST: dist,
    ...env,
  })
  if (!existsSync(file)) return { passed: 0, failed: 1, skipped: 0 }
  const { expected, unexpected, flaky, skipped } = JSON.parse(readFileSync(file, 'utf8')).stats
  if (flaky) console.log(`  ${flaky} needed a second try`)
  return { passed: expected + flaky, failed: Math.max(unexpected, ok ? 0 : 1), skipped }
}

if (process.argv[1] === import.meta.filename) {
  installPackages()
  await installBrowser()
  installDisplay()
  run('node', ['scripts/build.mjs', '--out', dist])
  const counts = await browserTests(process.argv.slice(2))
  printCounts(counts)
  process.exitCode = counts.failed ? 1 : 0
}
