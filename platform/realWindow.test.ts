import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { afterAll, beforeAll, describe, expect, test, vi } from 'vitest'
import { startTestDesktop, type TestDesktop } from '../test/platform/runningDesktop'
import { hasDisplayPrograms, startDisplay, type TestDisplay } from '../test/platform/testDisplay'
import { startDesktop } from './desktop'
import type { MainPage } from './mainWindow'
import type { MainWindow } from './types'

describe.runIf(hasDisplayPrograms)('with a display', () => {
  let display: TestDisplay
  let app: TestDesktop
  beforeAll(async () => {
    display = await startDisplay()
    vi.stubEnv('DISPLAY', display.name)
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
    display.close()
    vi.unstubAllEnvs()
  })

  test('the page draws its own title bar in a centred window', async () => {
    expect(await app.inPage('navigator.windowControlsOverlay.visible')).toBe(true)
    expect(await app.inPage('[screenX, screenY, outerWidth, outerHeight]')).toEqual([200, 100, 800, 600])
  })

  test('moved into a tab by the menu beside the window’s buttons, the page comes back', async () => {
    await app.inPage(`globalThis.inTab = []
      matchMedia('(display-mode: browser)').onchange = ({ matches }) => inTab.push(matches)`)
    const chooseTab = async () => {
      display.press('Escape')
      display.click(872, 113)
      display.press('Down', 'Down', 'Down', 'Return')
      await vi.waitFor(async () => expect(await app.inPage('inTab')).toContain(true), 3_000)
    }
    await vi.waitFor(chooseTab, 40_000)
    const shown = '[inTab.at(-1), navigator.windowControlsOverlay.visible]'
    await vi.waitFor(async () => expect(await app.inPage(shown)).toEqual([false, true]), 10_000)
  })

  /** On a busy machine the window manager may not know the window yet, and then it drops the wish. */
  const minimize = (main: MainWindow) =>
    vi.waitFor(
      async () => {
        await main.minimize()
        expect(await app.inPage('document.visibilityState')).toBe('hidden')
      },
      { timeout: 20_000, interval: 500 },
    )

  test('a second start brings the minimised window back', async () => {
    const { main } = app.desktop
    await minimize(main)
    expect(await startDesktop({ userData: join(app.folder, 'data') } as Parameters<typeof startDesktop>[0])).toBeNull()
    await vi.waitFor(async () => expect(await app.inPage('document.visibilityState')).toBe('visible'), 20_000)
  })

  test('a minimised window shows itself before it asks whether to close', async () => {
    const { main } = app.desktop
    await minimize(main)
    const asked = app.next('closeAsked')
    ;(main as MainPage).page.session.tell('Page.close')
    await asked
    expect(await app.inPage('document.visibilityState')).toBe('visible')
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
