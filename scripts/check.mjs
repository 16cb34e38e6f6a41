// The quick part of the checks: types, lint, unit tests. Prints each check's outcome and returns the counts.
import { spawn } from 'node:child_process'
import { existsSync, mkdirSync, readFileSync, rmSync } from 'node:fs'
import { join } from 'node:path'
import { installBrowser, installDisplay, installPackages, root, traces } from './setup.mjs'

export const reports = join(traces, 'reports')

/** Runs one check and shows its output in one piece, so that checks can run side by side. */
export function runCheck(name, command, args, env = {}) {
  const started = Date.now()
  return new Promise((resolve) => {
    const child = spawn(command, args, {
      cwd: root,
      env: { ...process.env, ...env },
      shell: process.platform === 'win32',
    })
    const output = []
    child.stdout.on('data', (data) => output.push(data))
    child.stderr.on('data', (data) => output.push(data))
    child.on('error', (error) => output.push(Buffer.from(`${error.message}\n`)))
    child.on('close', (code) => {
      const passed = code === 0
      const seconds = ((Date.now() - started) / 1000).toFixed(1)
      console.log(`${passed ? '✓' : '✗'} ${name} (${seconds} s)`)
      if (!passed) console.log(Buffer.concat(output).toString())
      resolve(passed)
    })
  })
}

const bin = (name) => join(root, 'node_modules', '.bin', name)

/** A check without tests of its own counts as one. */
const asCount = async (passed) => ({ passed: (await passed) ? 1 : 0, failed: (await passed) ? 0 : 1, skipped: 0 })

/** Runs a command that begins Vitest and counts its tests by the report that it writes into `file`. */
export async function unitTests(name, [command, ...args], file, env) {
  rmSync(file, { force: true })
  const options = ['run', '--reporter=default', '--reporter=json', `--outputFile.json=${file}`]
  const ok = await runCheck(name, command, [...args, ...options], env)
  if (!existsSync(file)) return { passed: 0, failed: 1, skipped: 0 }
  const report = JSON.parse(readFileSync(file, 'utf8'))
  // A file that can't be loaded has no tests to count, but it must not pass.
  const failed = Math.max(report.numFailedTests, ok ? 0 : 1)
  return { passed: report.numPassedTests, failed, skipped: report.numPendingTests + report.numTodoTests }
}

export const sum = (counts) =>
  counts.reduce((all, one) => ({
    passed: all.passed + one.passed,
    failed: all.failed + one.failed,
    skipped: all.skipped + one.skipped,
  }))

export function printCounts({ passed, failed, skipped }) {
  console.log(`${passed} passed, ${failed} failed${skipped ? `, ${skipped} skipped` : ''}`)
}

const SOURCES = ['src', 'host', 'platform', 'shared', 'dev', 'test', 'e2e']

export async function quickChecks() {
  mkdirSync(reports, { recursive: true })
  const checks = [
    ...['host', 'page', 'contract', 'e2e'].map((project) =>
      asCount(runCheck(`types: ${project}`, bin('tsc'), ['-p', `tsconfig.${project}.json`])),
    ),
    asCount(runCheck('lint and format', bin('biome'), ['ci', '--error-on-warnings', '.'])),
    // The formatter's linter can't see the types through the bridge's table.
    asCount(runCheck('forgotten awaits', bin('oxlint'), ['--type-aware', ...SOURCES])),
    unitTests('unit tests', [bin('vitest')], join(reports, 'unit.json')),
  ]
  return sum(await Promise.all(checks))
}

if (process.argv[1] === import.meta.filename) {
  installPackages()
  await installBrowser()
  installDisplay()
  const counts = await quickChecks()
  printCounts(counts)
  process.exitCode = counts.failed ? 1 : 0
}
