import { mkdir, mkdtemp, rm } from 'node:fs/promises'
import { join } from 'node:path'
import { type BrowserProcess, startBrowser } from './browserProcess'
import type { Cookies } from './cookies'
import { isWrite } from './foreignWrites'
import { whenLoaded } from './pageLoad'
import { managePages } from './pages'
import type { Desktop } from './types'
import { withinTime } from './withinTime'

/** A4 lying: the sizes are those of the upright sheet, in inches. */
const PAPER = { landscape: true, printBackground: true, paperWidth: 8.27, paperHeight: 11.69 }

/** A server that never finishes its page must not keep the application from closing. */
const LOAD_MS = 120_000

/**
 * Gives the way to load a page of the server in its cookie session, in a browser without windows, and to print it to a
 * PDF. Those browsers keep their files in the folder, which is emptied first: a killed process leaves some behind.
 */
export function pdfRenderer(folder: string, cookies: Cookies, mayWrite: () => boolean): Desktop['renderPdf'] {
  const emptied = rm(folder, { recursive: true, force: true, maxRetries: 5 }).catch(() => {})
  return async (url) => {
    await emptied
    await mkdir(folder, { recursive: true, mode: 0o700 })
    return renderPdf(url, await mkdtemp(join(folder, 'browser-')), cookies, mayWrite)
  }
}

async function renderPdf(
  url: string,
  profile: string,
  cookies: Cookies,
  mayWrite: () => boolean,
): ReturnType<Desktop['renderPdf']> {
  let browser: BrowserProcess | undefined
  try {
    browser = await startBrowser({ profile, headless: true })
    return await print(browser, new URL(url), cookies, mayWrite)
  } finally {
    await browser?.close()
    await rm(profile, { recursive: true, force: true, maxRetries: 5 })
  }
}

async function print(
  browser: BrowserProcess,
  url: URL,
  cookies: Cookies,
  mayWrite: () => boolean,
): ReturnType<Desktop['renderPdf']> {
  const pages = await managePages(browser, async ({ method }) => (isWrite(method) && !mayWrite() ? 'refuse' : null))
  let status = 200
  let loaded!: Promise<void>
  const { session } = await pages.open({
    url: url.href,
    create: () => browser.openWindow(url.href),
    mayNavigate: ({ origin }) => origin === url.origin,
    async prepare(page) {
      const { id, session } = page
      loaded = whenLoaded(page, url.href)
      session.on('Network.responseReceived', ({ type, frameId, response }) => {
        if (type === 'Document' && frameId === id) status = response.status
      })
      session.on('Page.javascriptDialogOpening', () => session.tell('Page.handleJavaScriptDialog', { accept: false }))
      await Promise.all([session.send('Page.enable'), session.send('Network.enable'), cookies.lend(page)])
    },
  })
  try {
    await withinTime(LOAD_MS, loaded)
  } catch (error) {
    // In place of a refusal without a text the browser shows a page of its own, as for a lost connection.
    if (status !== 200) return { status, url: url.href, text: '', pdf: null }
    throw error
  }
  const read = '[location.href, document.body?.innerText ?? ""]'
  const { result } = await session.send('Runtime.evaluate', { expression: read, returnByValue: true })
  const [address, text] = result.value
  if (status !== 200) return { status, url: address, text, pdf: null }
  const { data } = await session.send('Page.printToPDF', PAPER)
  return { status, url: address, text, pdf: Buffer.from(data, 'base64') }
}
