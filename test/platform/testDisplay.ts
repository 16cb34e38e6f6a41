import { spawn, spawnSync } from 'node:child_process'
import { once } from 'node:events'
import { existsSync } from 'node:fs'
import { delimiter, join } from 'node:path'
import type { Readable } from 'node:stream'

const isInstalled = (program: string) =>
  (process.env.PATH ?? '').split(delimiter).some((folder) => existsSync(join(folder, program)))

/** What a real window needs. Where it is missing, the tests that open one are skipped. */
export const hasDisplayPrograms = ['Xvfb', 'openbox', 'xdotool'].every(isInstalled)

/** A screen with a window manager, out of sight. */
export type TestDisplay = {
  /** As the environment variable `DISPLAY` names it. */
  name: string
  /** Presses one key after the other as the user does: the window manager sees them first. */
  press(...keys: string[]): void
  click(x: number, y: number): void
  close(): void
}

export async function startDisplay(): Promise<TestDisplay> {
  const screen = spawn('Xvfb', ['-displayfd', '3', '-screen', '0', '1200x800x24', '-nolisten', 'tcp'], {
    stdio: ['ignore', 'ignore', 'ignore', 'pipe'],
  })
  const [number] = await once(screen.stdio[3] as Readable, 'data')
  const name = `:${String(number).trim()}`
  const env = { ...process.env, DISPLAY: name }
  const manager = spawn('openbox', { stdio: 'ignore', env })
  const act = (...values: string[]) => void spawnSync('xdotool', values, { env })
  return {
    name,
    press: (...keys) => act('key', '--clearmodifiers', '--delay', '100', ...keys),
    click: (x, y) => act('mousemove', `${x}`, `${y}`, 'click', '1'),
    close() {
      manager.kill()
      screen.kill()
    },
  }
}
