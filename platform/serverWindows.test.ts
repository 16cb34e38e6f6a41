/*
 * Runs a whole desktop against a local HTTP server and checks what its windows, its printing and
 * its PDF reports do with the shared session. The server notes each request in `seen`, from which
 * the tests learn what arrived and with which cookies. Most tests share one desktop that is signed
 * in before the first of them, so a test that changes the session affects those after it.
 */
import { readdir, readFile } from 'node:fs/promises'
import { createServer, type Server } from 'node:http'
import type { AddressInfo } from 'node:net'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { startTestDesktop, type TestDesktop } from '../test/platform/runningDesktop'
import type { OpenChild } from './childWindows'

/** Signs in at /login; its pages show what cookies came along, and /writer saves until `finishSaving`. */
let server: Server
let address: string
/**
 * Grows over all tests and is never emptied; take the last match or a path that no other test
 * uses.
 */
const seen: { method?: string; url?: string; cookie?: string }[] = []
/**
 * Each request to /save puts the way to answer it here.
 */
let finishSaving = () => {}
let app: TestDesktop

/**
 * Saves twice in a row and reports how the second attempt went, by asking for /outcome-saved or
 * /outcome-refused. The first one is caught as well, so its failure would not keep the second from
 * being tried.
 */
const WRITER = `<script>const save = () => fetch('/save', { method: 'POST' }).then(() => 'saved', () => 'refused')
save().then(save).then((outcome) => fetch('/outcome-' + outcome))</script>`

beforeAll(async () => {
  server = createServer((request, response) => {
    const { method, url = '', headers } = request
    seen.push({ method, url, cookie: headers.cookie })
    if (url === '/login') response.setHeader('set-cookie', ['session=abc; HttpOnly; Max-Age=3600', 'shown=1'])
    if (url === '/print') response.setHeader('set-cookie', 'printed=yes')
    // Another origin than `address`, so `mayNavigate` says no to it.
    if (url === '/away') response.writeHead(302, { location: 'http://localhost:9/' })
    if (url === '/moved') response.writeHead(302, { location: '/print' })
    if (url === '/forbidden') response.statusCode = 403
    // Ends without a body, unlike /forbidden, which goes on to the page below and has a text to
    // show.
    if (url === '/broken') {
      response.writeHead(503).end()
      return
    }
    if (url === '/save') {
      // Left open on purpose: the write stays under way until the test ends it.
      finishSaving = () => response.end()
      return
    }
    // Allows the browser to keep this page, so the last test would find it if it were stored on
    // disk.
    if (url === '/invoice') response.setHeader('cache-control', 'max-age=3600')
    // After `writeHead` the headers are fixed, and setting another would throw. That concerns the
    // two redirects.
    if (!response.headersSent) response.setHeader('content-type', 'text/html; charset=utf-8')
    if (url === '/writer') response.end(WRITER)
    else response.end(`<title>فاتورة</title><p>${url} ${headers.cookie ?? 'none'}</p>`)
  })
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve))
  address = `http://127.0.0.1:${(server.address() as AddressInfo).port}`
  app = await startTestDesktop()
  // The sign-in that the tests below rely on.
  await app.desktop.session.request(`${address}/login`, { method: 'GET', timeoutMs: 5_000 })
}, 60_000)
afterAll(async () => {
  await app.end()
  server.closeAllConnections()
  server.close()
})

type Child = Awaited<ReturnType<OpenChild>>
const ESCAPE = { type: 'keyDown', key: 'Escape', code: 'Escape', windowsVirtualKeyCode: 27 } as const
/**
 * Options for `openChild`, not the browser's window. The origin includes the port, so other
 * servers on this machine are foreign, too.
 */
const window = { title: 'طباعة', width: 600, height: 400, mayNavigate: ({ origin }: URL) => origin === address }
const arrived = (url: string) => vi.waitFor(() => expect(seen.map((request) => request.url)).toContain(url), 5_000)
/**
 * The last request counts, since several tests open /print.
 */
const cookieOf = (url: string) => seen.findLast((request) => request.url === url)?.cookie

test('a window of the server shares the session in both directions', async () => {
  const child = await app.desktop.openChild({ ...window, url: `${address}/print` })
  expect(cookieOf('/print')).toBe('session=abc; shown=1')
  // The window's cookie reaches the session with some delay, so a new request is sent until one
  // carries it.
  await vi.waitFor(async () => {
    await app.desktop.session.request(`${address}/after`, { method: 'GET', timeoutMs: 5_000 })
    expect(cookieOf('/after')).toContain('printed=yes')
  }, 10_000)
  await child.close()
})

test.each([
  { name: 'Escape', finish: ({ page }: Child) => page.session.tell('Input.dispatchKeyEvent', ESCAPE) },
  {
    // Without a display nothing is printed.
    name: 'the end of printing',
    // Sends the event by hand, as the browser would after printing.
    finish: ({ page }: Child) =>
      page.session.tell('Runtime.evaluate', { expression: "dispatchEvent(new Event('afterprint'))" }),
  },
])('a window that is only there to be printed goes with $name', async ({ finish }) => {
  const options = { ...window, url: `${address}/print`, closesWhenDone: true }
  const child = (await app.desktop.openChild(options)) as Child
  // The page may be gone before it could answer.
  finish(child)
  // Nothing here closes the window, so this resolves only if it closes by itself.
  await child.closed
})

test.each([
  { name: 'its server does not answer', url: () => 'http://127.0.0.1:9/' },
  { name: 'it leads to a foreign address', url: () => `${address}/away` },
])('a window fails the call when $name', async ({ url }) => {
  await expect(app.desktop.openChild({ ...window, url: url() })).rejects.toThrow("can't be loaded")
})

test('local documents are shown without scripts, and printing ends', async () => {
  const child = await app.desktop.openChild({ ...window, url: { html: '<title>إيصال</title><script>stop()</script>' } })
  await child.print()
  await child.close()
})

test('a report becomes a PDF, following redirects; an error page gives its text', async () => {
  // Both at the same time, so that reports which get in each other's way would show.
  const [report, refused] = await Promise.all([
    app.desktop.renderPdf(`${address}/moved`),
    app.desktop.renderPdf(`${address}/forbidden`),
  ])
  // The address is the one reached in the end: /moved leads to /print.
  expect(report).toMatchObject({ status: 200, url: `${address}/print` })
  // Each PDF begins with these five characters. Without a PDF the comparison fails with a readable
  // difference instead of an exception.
  expect(
    Buffer.from(report.pdf ?? [])
      .subarray(0, 5)
      .toString(),
  ).toBe('%PDF-')
  // The page prints the cookies it was asked with, so this shows that reports are fetched with the
  // session.
  expect(report.text).toContain('session=abc')
  expect(refused).toMatchObject({ status: 403, pdf: null, text: expect.stringContaining('/forbidden') })
})

test('a report tells a server that fails from one that does not answer', async () => {
  // Turns a rejection into a value, so that both outcomes can be compared at once: an answer with
  // 503 is a result without a PDF, no answer is an error.
  const report = (url: string) => app.desktop.renderPdf(url).catch((error) => error)
  expect(await Promise.all([report(`${address}/broken`), report('http://127.0.0.1:9/')])).toMatchObject([
    { status: 503, pdf: null },
    { name: 'UnreachableError' },
  ])
})

test('while the host closes, no window of the server can write', async () => {
  const { session } = app.desktop
  const child = await app.desktop.openChild({ ...window, url: `${address}/writer` })
  await arrived('/save')
  expect(session.writesInProgress()).toBe(true)
  // Set while the first save is still held. Ending that save makes the page try the second, which
  // must be refused before it reaches the server. It is not set back: the later tests send only
  // GET requests through this session.
  session.mayWrite = () => false
  finishSaving()
  await arrived('/outcome-refused')
  // Holds because no other test asks for /save.
  expect(seen.filter(({ url }) => url === '/save')).toHaveLength(1)
  // The end of a page's write may become known a little later than the page's next request.
  await vi.waitFor(() => expect(session.writesInProgress()).toBe(false), 10_000)
  await child.close()
})

test('signing out closes the windows of the server', async () => {
  const child = await app.desktop.openChild({ ...window, url: `${address}/print` })
  await app.desktop.session.clearCookies()
  await child.closed
  // Signs in again, as the desktop is shared.
  await app.desktop.session.request(`${address}/login`, { method: 'GET', timeoutMs: 5_000 })
})

test('what was shown to be printed leaves nothing on the disk', async () => {
  // A desktop of its own, because it has to quit before the files of its browser are looked
  // through.
  const own = await startTestDesktop()
  const child = await own.desktop.openChild({ ...window, url: `${address}/invoice` })
  await child.close()
  await own.desktop.quit()
  const profile = join(own.folder, 'data', 'browser')
  const names = await readdir(profile, { recursive: true, withFileTypes: true })
  const files = await Promise.all(names.filter((entry) => entry.isFile()).map((f) => readFile(join(f.path, f.name))))
  // Searches the raw bytes of each file for the path; the list of matches must be empty.
  expect(files.filter((data) => data.includes('/invoice'))).toEqual([])
  await own.end()
})
