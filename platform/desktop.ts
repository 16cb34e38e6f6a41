import { readFile } from 'node:fs/promises'
import { join, resolve } from 'node:path'
import { DOCUMENT_ORIGIN, INSTALL_PAGE, INSTALL_URL, MEDIA_SCHEME, PAGE_ORIGIN } from './addresses'
import { type BrowserProcess, startBrowser } from './browserProcess'
import { childWindows } from './childWindows'
import type { Cookies } from './cookies'
import { createDocuments } from './documents'
import { fileDialogs } from './fileDialogs'
import { isWrite } from './foreignWrites'
import { openMainWindow } from './mainWindow'
import { messageBoxes } from './messageBoxes'
import { pageFiles } from './pageFiles'
import { type Answering, managePages } from './pages'
import { pdfRenderer } from './pdfRendering'
import { refusePermissions, setMediaPermission } from './permissions'
import { preparedDialogs } from './preparedDialogs'
import { openSecrets } from './secrets'
import { claimFolder } from './singleInstance'
import { launchDetached, loginItem, openInSystemBrowser } from './systemServices'
import type { Desktop, DesktopOptions, Dialogs, Secrets, ServerSession, StartDesktop } from './types'
import { withinTime } from './withinTime'

const CLEAR_MS = 2_000

export const startDesktop: StartDesktop = async (options) => {
  // A window that is still on its way needs no call.
  let comeForward = () => true
  const release = await claimFolder(options.userData, () => comeForward())
  if (!release) return null
  let browser: BrowserProcess | undefined
  try {
    const { userData, browserProfile, headless, debugPort } = options
    let kept: ReturnType<typeof openKept> | undefined
    // Whatever this process loads before the browser runs comes on top of the browser's own time.
    function onSpawn() {
      kept = openKept(userData)
      kept.catch(() => {})
      options.whileStarting?.()
    }
    browser = await startBrowser({ profile: browserProfile, headless, debugPort, onSpawn })
    const end: Ending = {
      // Whoever starts the application from now on, such as an update, gets one of his own.
      begins: () => {
        comeForward = () => false
      },
      isOver: release,
    }
    const desktop = await openDesktop(options, browser, kept ?? openKept(userData), end)
    comeForward = () => {
      void desktop.main.comeForward().catch(() => {})
      return true
    }
    return desktop
  } catch (error) {
    await browser?.close()
    release()
    throw error
  }
}

type Ending = { begins: () => void; isOver: () => void }

type Kept = { secrets: Secrets; cookies: Cookies; toServer: (openWrites: () => number) => ServerSession }

/** What a former start has left for this one. */
async function openKept(userData: string): Promise<Kept> {
  // Cookies need a list of all the world's domains, which loads while the browser starts.
  const parts = Promise.all([import('./cookies'), import('./serverSession')])
  const [secrets, [{ openCookies }, { createServerSession }]] = await Promise.all([openSecrets(userData), parts])
  const cookies = await openCookies(join(userData, 'session'), secrets)
  return { secrets, cookies, toServer: (openWrites) => createServerSession(cookies, openWrites) }
}

async function openDesktop(
  options: DesktopOptions,
  browser: BrowserProcess,
  kept: Promise<Kept>,
  onEnd: Ending,
): Promise<Desktop> {
  const { userData, headless, title } = options
  const [answerFile, icon] = await Promise.all([pageFiles(options.pageRoot), readFile(options.icon)])
  const documents = createDocuments(icon)
  const foreignWrites = new Set<string>()
  /** Not there yet while the window opens: only pages that are opened from it write. */
  let session: ServerSession | undefined

  const answer: Answering = async ({ url, method, page }) => {
    if (url.href === INSTALL_URL) return { type: 'text/html', data: INSTALL_PAGE }
    if (url.origin === PAGE_ORIGIN) return answerFile(url.pathname)
    if (url.origin === DOCUMENT_ORIGIN) return documents.answer(url)
    if (url.protocol === MEDIA_SCHEME) {
      const image = page?.id === main.page.id ? await options.media(url) : null
      return image ?? { status: 404, type: 'text/plain', data: '' }
    }
    return isWrite(method) && session?.mayWrite() === false ? 'refuse' : null
  }
  const pageOrigin = options.devPage ? new URL(options.devPage).origin : PAGE_ORIGIN
  const pages = await managePages(browser, answer, options)
  const main = await openMainWindow(browser, pages, {
    ...options,
    onNewWindow: (url) => void openInSystemBrowser(url).catch(() => {}),
    async allowMedia() {
      const isAllowed = await desktop.allowMedia()
      if (isAllowed) await setMediaPermission(browser, pageOrigin, true)
      return isAllowed
    },
  })
  const { secrets, cookies, toServer: openSession } = await kept
  const toServer = openSession(() => foreignWrites.size)
  session = toServer
  // The window goes first, and its page takes longer to load than this.
  await Promise.all([
    refusePermissions(browser, pageOrigin),
    browser.send('Storage.clearCookies'),
    browser.send('Browser.setDownloadBehavior', { behavior: 'default', eventsEnabled: true }),
  ])
  main.on('pageDestroyed', () => void setMediaPermission(browser, pageOrigin, false).catch(() => {}))

  const openChild = childWindows({ browser, pages, documents, cookies, writes: foreignWrites, headless })
  // Without a display nobody can choose a file.
  const files = headless ? { save: async () => null, open: async () => null } : fileDialogs(browser, main)
  const dialogs: Dialogs = { message: messageBoxes(main, openChild, title), ...files }
  const login = loginItem(title, options.command ?? ownCommand(), options.icon)

  let ending: Promise<void> | undefined
  async function end() {
    onEnd.begins()
    // No sign-in stays behind in the browser's files.
    await withinTime(CLEAR_MS, browser.send('Storage.clearCookies')).catch(() => {})
    await browser.close()
    await cookies.flush()
    onEnd.isOver()
  }
  const desktop: Desktop = {
    main,
    session: toServer,
    secrets,
    dialogs: options.preparedAnswers ? preparedDialogs(options.preparedAnswers, dialogs) : dialogs,
    allowMedia: async () => false,
    openChild,
    renderPdf: pdfRenderer(join(userData, 'reports'), cookies, () => toServer.mayWrite()),
    openInSystemBrowser,
    launchDetached,
    startsAtLogin: login.read,
    setStartsAtLogin: login.write,
    async quit(exitCode) {
      ending ??= end()
      await ending
      if (exitCode !== undefined) process.exit(exitCode)
    },
  }
  void main.closed.then(() => desktop.quit())
  return desktop
}

/** What started this process. */
const ownCommand = () => [process.execPath, ...process.execArgv, resolve(process.argv[1] ?? '')]
