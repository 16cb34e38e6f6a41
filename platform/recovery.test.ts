import { readFile } from 'node:fs/promises'
import { join } from 'node:path'
import { type Browser, chromium } from '@playwright/test'
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { startTestDesktop, type TestDesktop } from '../test/platform/runningDesktop'
import type { MainPage } from './mainWindow'

let app: TestDesktop
let attached: Browser
beforeAll(async () => {
  app = await startTestDesktop({ debugPort: 0, patienceMs: 2_000 })
  const [port] = (await readFile(join(app.folder, 'data', 'browser', 'DevToolsActivePort'), 'utf8')).split('\n')
  attached = await chromium.connectOverCDP(`http://127.0.0.1:${port}`)
}, 60_000)
afterAll(async () => {
  await attached.close()
  await app.end()
})

const isBack = () => vi.waitFor(async () => expect(await app.inPage('bridge.app.echo("back")')).toBe('back'), 30_000)

test('a crashed page can be opened again', async () => {
  const { session } = (app.desktop.main as MainPage).page
  const gone = app.next('pageGone')
  session.tell('Page.crash')
  await gone
  await app.desktop.main.reload()
  await isBack()
})

test('a hung page is noticed, asked about in a window of its own and opened again', async () => {
  const unresponsive = app.next('unresponsive')
  app.inPage('while (true);').catch(() => {})
  await unresponsive

  const answer = app.desktop.dialogs.message({ message: 'توقفت الواجهة', buttons: ['إعادة فتح', 'البقاء'] })
  const pages = () => attached.contexts().flatMap((context) => context.pages())
  const box = await vi.waitFor(() => {
    const page = pages().find((candidate) => candidate.url().startsWith('http://document.'))
    if (!page) throw new Error('no box yet')
    return page
  }, 30_000)
  await box.waitForFunction('document.documentElement.lastElementChild.tagName === "DIV"')
  // The window closes with the answer, before the key is up again.
  await box.keyboard.press('Enter').catch(() => {})
  expect(await answer).toBe(0)

  const crashed = vi.fn()
  app.desktop.main.on('pageGone', crashed)
  await app.desktop.main.reload()
  await isBack()
  expect(crashed).not.toHaveBeenCalled()
})
