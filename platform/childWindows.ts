import { readFile } from 'node:fs/promises'
import type { BrowserProcess } from './browserProcess'
import type { Cookies } from './cookies'
import type { Documents } from './documents'
import { followWrites } from './foreignWrites'
import { whenLoaded } from './pageLoad'
import type { managePages, Page } from './pages'
import type { ChildOptions, ChildWindow } from './types'
import { placeWindow } from './windowFrame'

export type OpenChild = (options: ChildOptions) => Promise<ChildWindow & { page: Page }>

type Shell = {
  browser: BrowserProcess
  pages: Awaited<ReturnType<typeof managePages>>
  documents: Documents
  cookies: Cookies
  /** Writes that the server's own pages have under way. */
  writes: Set<string>
  headless?: boolean
}

/** Opens windows beside the main one: pages of the server, in its cookie session, and local documents. */
export function childWindows({ browser, pages, documents, cookies, writes, headless }: Shell): OpenChild {
  return async ({ url: source, title, width, height, scripts, mayNavigate }) => {
    const isServerPage = typeof source === 'string'
    const published = isServerPage ? [] : await publish(source, title, documents)
    const url = isServerPage ? new URL(source).href : (published[0] ?? '')
    const loan = isServerPage ? await cookies.lend(browser) : undefined
    const cleanUp = async () => {
      published.forEach(documents.withdraw)
      await loan?.end().catch(() => {})
    }

    let loaded: Promise<void> | undefined
    let page: Page
    try {
      page = await pages.open({
        url,
        create: () => browser.openWindow(url),
        mayNavigate: (target) => target.href === url || published.includes(target.href) || mayNavigate(target),
        async prepare(page) {
          const { session } = page
          loaded = whenLoaded(page, url)
          if (isServerPage) followWrites(page, writes)
          // Without a window nobody could answer, and the page would stand still for ever.
          if (headless) {
            session.on('Page.javascriptDialogOpening', () =>
              session.tell('Page.handleJavaScriptDialog', { accept: false }),
            )
          }
          await Promise.all([
            session.send('Page.enable'),
            isServerPage && session.send('Network.enable'),
            session.send('Emulation.setScriptExecutionDisabled', { value: !(scripts ?? isServerPage) }),
            placeWindow(session, (workArea) => ({
              width: Math.min(width, workArea.width),
              height: Math.min(height, workArea.height),
              minWidth: 0,
              minHeight: 0,
            })),
          ])
        },
      })
    } catch (error) {
      await cleanUp()
      throw error
    }
    const { session } = page
    const closed = page.closed.then(cleanUp)
    const close = async () => {
      browser.tell('Target.closeTarget', { targetId: page.id })
      await closed
    }
    if (loan) session.on('Page.loadEventFired', () => void loan.takeBack().catch(() => {}))
    try {
      await loaded
    } catch (error) {
      await close()
      throw error
    }
    const named = `document.title ||= ${JSON.stringify(title)}`
    session.tell('Runtime.evaluate', { expression: named })
    return {
      page,
      closed,
      close,
      async print() {
        // Answers when the dialog has closed. A window that the user closes has been dealt with, too.
        const printed = session.send('Runtime.evaluate', { expression: 'print()', userGesture: true })
        await Promise.race([printed, closed])
      },
    }
  }
}

/** The first address is the window's page. */
async function publish(source: Exclude<ChildOptions['url'], string>, title: string, documents: Documents) {
  if ('html' in source) return [documents.publish({ type: 'text/html; charset=utf-8', data: source.html })]
  const pdf = documents.publish({ type: 'application/pdf', data: await readFile(source.pdfFile) }, `${title}.pdf`)
  // The viewer within a page: opened directly, the document's own title would replace the window's.
  const viewer = `<!doctype html><meta charset="utf-8"><title>${escapeHtml(title)}</title>
<style>html, body, embed { width: 100%; height: 100%; margin: 0; overflow: hidden; background: #3b3b40 }</style>
<embed type="application/pdf" src="${pdf}">`
  return [documents.publish({ type: 'text/html; charset=utf-8', data: viewer }), pdf]
}

const escapeHtml = (text: string) => text.replace(/[&<>"']/g, (sign) => `&#${sign.charCodeAt(0)};`)
