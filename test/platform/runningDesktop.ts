/*
 * Starts a real desktop without a visible window, on a small page in a temporary folder of its
 * own, and gives tests the means to act on it. Scripts and key presses reach the page through its
 * debugging session, while calls from the page end in a handler that records them. Tests get it
 * only once the page has loaded, and `end` has to be called to stop it and remove the folder.
 */
import { mkdir, mkdtemp, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { startDesktop } from '../../platform/desktop'
import type { MainPage } from '../../platform/mainWindow'
import type { Desktop, DesktopOptions, Sender, WindowEvents } from '../../platform/types'

const PIXEL = Buffer.from(
  'iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg==',
  'base64',
)
const PAGE = `<!doctype html><html lang="ar" dir="rtl"><meta charset="utf-8"><title>صفحة</title>
<link rel="manifest" href="/manifest.webmanifest"><script src="/page.js"></script>`

/** A running desktop on a small page, as the tests of this folder need it. */
export type TestDesktop = {
  desktop: Desktop
  folder: string
  calls: { method: string; argument: unknown; sender: Sender }[]
  /** Runs a script in the page and gives its value. */
  inPage<T>(script: string): Promise<T>
  press(key: string): Promise<void>
  next(event: keyof WindowEvents): Promise<unknown>
  end(): Promise<void>
}

export async function startTestDesktop({
  files = {},
  ...options
}: Partial<DesktopOptions> & { files?: Record<string, string | Buffer> } = {}): Promise<TestDesktop> {
  const folder = await mkdtemp(join(tmpdir(), 'desktop-'))
  const pageRoot = join(folder, 'page')
  await mkdir(pageRoot)
  // `files` comes last, so a test can replace the page, its script or the icon. Names must lie
  // directly in the page folder, as no subfolders are made.
  const page = { 'index.html': PAGE, 'page.js': '', 'icon.png': PIXEL, ...files }
  await Promise.all(Object.entries(page).map(([name, data]) => writeFile(join(pageRoot, name), data)))

  const calls: TestDesktop['calls'] = []
  // `options` also comes last and replaces whole entries: a test's own `bridge` drops the three
  // operations here, and its own `handle` leaves `calls` empty.
  const desktop = await startDesktop({
    userData: join(folder, 'data'),
    browserProfile: join(folder, 'data', 'browser'),
    pageRoot,
    title: 'Test',
    icon: join(pageRoot, 'icon.png'),
    background: '#ffffff',
    headless: true,
    geometry: () => ({ width: 800, height: 600, minWidth: 400, minHeight: 300 }),
    bridge: {
      name: 'bridge',
      operations: { app: { echo: {}, fail: {}, pair: { fields: ['id', 'input'] } } },
      events: { app: ['onNews'] },
    },
    async handle(_, method, argument, sender) {
      calls.push({ method, argument, sender })
      if (method === 'fail') throw new Error('تعذّر الحفظ')
      return argument
    },
    media: async () => null,
    ...options,
  })
  if (!desktop) throw new Error('the folder is in use')
  const { session } = (desktop.main as MainPage).page

  async function inPage<T>(expression: string) {
    // A promise is awaited and its value copied out, so `Promise.resolve(2)` gives 2. An error
    // thrown in the page rejects here with its description.
    const { result, exceptionDetails } = await session.send('Runtime.evaluate', {
      expression,
      awaitPromise: true,
      returnByValue: true,
      userGesture: true,
    })
    if (exceptionDetails) throw new Error(exceptionDetails.exception?.description ?? exceptionDetails.text)
    return result.value as T
  }
  // The blank page that comes first is `complete` as well, hence the look at the address.
  while (!(await inPage('document.readyState === "complete" && location.href !== "about:blank"')));

  return {
    desktop,
    folder,
    calls,
    inPage,
    async press(key) {
      const code = { Enter: 13, Escape: 27, Tab: 9 }[key]
      // Enter needs its character to act as typed input in the page; Escape and Tab have none.
      const text = key === 'Enter' ? '\r' : undefined
      await session.send('Input.dispatchKeyEvent', {
        type: 'keyDown',
        key,
        code: key,
        windowsVirtualKeyCode: code,
        text,
      })
      await session.send('Input.dispatchKeyEvent', { type: 'keyUp', key, code: key, windowsVirtualKeyCode: code })
    },
    // Ask for the event before causing it, since earlier ones aren't kept. It listens once and
    // gives only the event's first value.
    next: (event) =>
      new Promise((resolve) => {
        const stop = desktop.main.on(event, (...values) => {
          stop()
          resolve(values[0])
        })
      }),
    async end() {
      // The browser's profile lies in this folder, so it must quit before the folder goes; the
      // retries cover files that are released late.
      await desktop.quit()
      await rm(folder, { recursive: true, force: true, maxRetries: 5 })
    },
  }
}
