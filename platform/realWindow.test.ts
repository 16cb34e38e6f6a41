import { type ChildProcess, spawn } from 'node:child_process'
import { once } from 'node:events'
import { existsSync, readFileSync } from 'node:fs'
import { delimiter, join } from 'node:path'
import type { Readable } from 'node:stream'
import { afterAll, beforeAll, describe, expect, test, vi } from 'vitest'
import { startDesktop } from './desktop'
import { startTestDesktop, type TestDesktop } from './testDesktop'

const isInstalled = (program: string) =>
  (process.env.PATH ?? '').split(delimiter).some((folder) => existsSync(join(folder, program)))

describe.runIf(isInstalled('Xvfb') && isInstalled('openbox'))('with a display', () => {
  const programs: ChildProcess[] = []
  let app: TestDesktop
  beforeAll(async () => {
    const screen = spawn('Xvfb', ['-displayfd', '3', '-screen', '0', '1200x800x24', '-nolisten', 'tcp'], {
      stdio: ['ignore', 'ignore', 'ignore', 'pipe'],
    })
    programs.push(screen)
    const [number] = await once(screen.stdio[3] as Readable, 'data')
    vi.stubEnv('DISPLAY', `:${String(number).trim()}`)
    programs.push(spawn('openbox', { stdio: 'ignore' }))
    app = await startTestDesktop({
      headless: false,
      files: {
        'manifest.webmanifest': readFileSync('public/manifest.webmanifest'),
        'icon.png': readFileSync('public/icon.png'),
      },
    })
  }, 120_000)
  afterAll(async () => {
    await app?.end()
    for (const program of programs.reverse()) program.kill()
    vi.unstubAllEnvs()
  })

  test('the page draws its own title bar in a centred window', async () => {
    expect(await app.inPage('navigator.windowControlsOverlay.visible')).toBe(true)
    expect(await app.inPage('[screenX, screenY, outerWidth, outerHeight]')).toEqual([200, 100, 800, 600])
  })

  test('a second start brings the minimised window back', async () => {
    const { main } = app.desktop
    await main.minimize()
    await vi.waitFor(async () => expect(await app.inPage('document.visibilityState')).toBe('hidden'), 5_000)
    expect(await startDesktop({ userData: join(app.folder, 'data') } as Parameters<typeof startDesktop>[0])).toBeNull()
    await vi.waitFor(async () => expect(await app.inPage('document.visibilityState')).toBe('visible'), 5_000)
  })

  test('a local document opens in a window of its own and closes with the main one', async () => {
    const html = '<!doctype html><title>إيصال</title><p>مستند'
    const options = { title: 'إيصال', width: 500, height: 400, mayNavigate: () => false }
    const child = await app.desktop.openChild({ ...options, url: { html } })
    const closed = app.next('closed')
    await app.desktop.main.close()
    await closed
    await child.closed
  })
})
