// Tries the application on Windows as far as Wine goes: unit tests, some browser tests, and the installer.
import { cpSync, mkdirSync, rmSync } from 'node:fs'
import { join } from 'node:path'
import { printCounts, sum, unitTests } from '../check.mjs'
import { browserTests } from '../e2e.mjs'
import { dist, installBrowser, installDisplay, installPackages, missingTools, root, run } from '../setup.mjs'
import { FOR_WINDOWS, INSTALLER_TOOLS, installWindowsPackages, makeInstaller } from './installer.mjs'
import { home, startWine } from './trial/wine.mjs'

const TOOLS = ['wine', 'x86_64-w64-mingw32-gcc', 'xvfb-run', ...Object.keys(INSTALLER_TOOLS)]

/** Those of the host and of the desktop layer, save those that start a browser of their own. */
const UNIT_TESTS = [
  'host',
  ...['atomicWrite', 'preparedDialogs', 'secrets', 'serverSession', 'systemServices'].map((name) => `platform/${name}`),
]
const BROWSER_TESTS = ['host.spec', 'real-window']

export async function windowsTrial() {
  const missing = missingTools(TOOLS)
  if (missing.length) {
    console.log(`- Windows under Wine: skipped, ${missing.join(', ')} not installed`)
    return { passed: 0, failed: 0, skipped: 1 }
  }
  installWindowsPackages()
  const project = copyProject()
  const counts = []
  // Each on a computer of its own: Wine's desktop ends with the display of a test, and an installer with the desktop.
  for (const attempt of [tryUnits, tryApplication, tryInstaller]) {
    counts.push(await onNewComputer(project, attempt))
  }
  return sum(counts)
}

/** An attempt begins again only when Wine's server has crashed under it, never for a failed test. */
async function onNewComputer(project, attempt, isSecond = false) {
  const wine = await startWine(join(project, 'node_modules'))
  try {
    const counts = await attempt(wine, project)
    if (!wine.hasCrashed()) return counts
  } finally {
    wine.close()
  }
  console.log('✗ Wine’s own server has crashed')
  if (isSecond) return { passed: 0, failed: 1, skipped: 0 }
  console.log('  The same begins again on a new computer.')
  return onNewComputer(project, attempt, true)
}

/** The test tools have native parts: a copy of the project has them for Windows. */
function copyProject() {
  const project = join(home, 'project')
  mkdirSync(project, { recursive: true })
  for (const name of [
    'dev',
    'host',
    'platform',
    'shared',
    'test',
    'package.json',
    'package-lock.json',
    'vitest.config.ts',
  ]) {
    rmSync(join(project, name), { recursive: true, force: true })
    cpSync(join(root, name), join(project, name), { recursive: true })
  }
  installPackages(project, FOR_WINDOWS)
  return project
}

async function tryUnits({ node, environment, readOutput }, project) {
  const vitest = join(project, 'node_modules/vitest/vitest.mjs')
  // Wine's server sometimes crashes when a process ends: threads spare it one for each file.
  const command = [node, vitest, '--root', project, '--pool=threads', ...UNIT_TESTS]
  const counts = await unitTests('unit tests on Windows', command, join(home, 'unit.json'), environment)
  if (counts.failed) console.log(readOutput())
  return counts
}

const tryApplication = ({ node, environment }) =>
  browserTests([...BROWSER_TESTS, '--workers=2'], {
    name: 'browser tests on Windows',
    id: 'e2e-windows',
    env: { ...environment, KESTAV_NODE: node },
  })

async function tryInstaller({ environment }) {
  const installers = join(home, 'installers')
  rmSync(installers, { recursive: true, force: true })
  await makeInstaller({ out: join(installers, 'first'), isQuick: true })
  await makeInstaller({ out: join(installers, 'update'), isQuick: true, version: '99.0.0' })
  return browserTests(['windows-installed'], {
    name: 'installer on Windows',
    id: 'e2e-installer',
    env: { ...environment, KESTAV_INSTALLERS: installers },
  })
}

if (process.argv[1] === import.meta.filename) {
  installPackages()
  await installBrowser()
  installDisplay()
  run('node', ['scripts/build.mjs', '--out', dist])
  const counts = await windowsTrial()
  printCounts(counts)
  process.exitCode = counts.failed ? 1 : 0
}
