// A Windows of its own for the trial: Wine, with a stand-in for Edge.
import { spawnSync } from 'node:child_process'
import { existsSync, mkdirSync, realpathSync } from 'node:fs'
import { join } from 'node:path'
import { run, traces } from '../../setup.mjs'
import { startBrowserRelay } from './browserRelay.mjs'

const here = import.meta.dirname
export const home = join(traces, 'windows')
const drive = join(home, 'prefix', 'drive_c')

export const toWindows = (path) => `Z:${path.replaceAll('/', '\\')}`
const toUnix = (path) =>
  path
    .replaceAll('\\', '/')
    .replace(/^([a-z]):/i, (_, letter) => realpathSync(join(home, 'prefix', 'dosdevices', `${letter.toLowerCase()}:`)))
    .replace('//', '/')

/** Has the user's name in Arabic with a blank, and so have his folders. */
export const wineEnvironment = {
  WINEPREFIX: join(home, 'prefix'),
  WINEDEBUG: '-all',
  WINEDLLOVERRIDES: 'mscoree,mshtml=',
  USER: 'سلوان خالد',
  NODE_OPTIONS: `--require="${toWindows(join(here, 'wineGaps.cjs')).replaceAll('\\', '\\\\')}"`,
  NO_COLOR: '1',
}

/** Gives the environment for Windows programs and the way to end them all. */
export async function startWine(browser) {
  const env = { ...process.env, ...wineEnvironment }
  if (!existsSync(join(home, 'prefix', 'system.reg'))) {
    mkdirSync(home, { recursive: true })
    const quietly = { env, stdio: 'ignore' }
    run('xvfb-run', ['-a', 'wine', 'winecfg', '/v', 'win10'], quietly)
  }
  const compile = (source, target, ...options) =>
    run('x86_64-w64-mingw32-gcc', ['-O2', '-s', join(here, source), '-o', join(drive, target), ...options])
  const edge = 'Program Files (x86)/Microsoft/Edge/Application'
  mkdirSync(join(drive, edge), { recursive: true })
  compile('msedge.c', `${edge}/msedge.exe`, '-municode', '-mwindows', '-lws2_32')
  compile('bcryptprimitives.c', 'windows/system32/bcryptprimitives.dll', '-shared', '-ladvapi32')

  const relay = await startBrowserRelay(browser, toUnix)
  return {
    environment: { ...wineEnvironment, BROWSER_RELAY: `${relay.port}` },
    close() {
      spawnSync('wineserver', ['--kill'], { env })
      relay.close()
    },
  }
}
