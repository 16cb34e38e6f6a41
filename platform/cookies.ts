import { readFile, rename, writeFile } from 'node:fs/promises'
import type { Protocol } from 'devtools-protocol/types/protocol'
import { Cookie, CookieJar, MemoryCookieStore } from 'tough-cookie'
import type { Connection } from './protocol'
import type { Secrets } from './types'

const SAVE_AFTER_MS = 500

/** The server's cookies. Those with an expiry outlive the application, encrypted. */
export type Cookies = {
  header(url: string): string
  /** Takes the `Set-Cookie` lines of an answer. */
  take(lines: string[], url: string): void
  clear(): Promise<void>
  /** Lets a browser use the cookies too. */
  lend(browser: Connection): Promise<Loan>
  /** Writes what has changed. */
  flush(): Promise<void>
}

export type Loan = {
  /** Takes over what the browser's pages have changed. */
  takeBack(): Promise<void>
  end(): Promise<void>
}

export async function openCookies(file: string, secrets: Secrets): Promise<Cookies> {
  const store = new MemoryCookieStore()
  // It speaks to one server, whose name may be a bare "server" or an address.
  const jar = new CookieJar(store, { looseMode: true, rejectPublicSuffixes: false })
  for (const cookie of await readCookies(file, secrets)) await store.putCookie(cookie)

  const borrowers = new Map<Connection, number>()
  /** Copies to and from browsers come one after the other, so that an old state never overtakes a new one. */
  let copying: Promise<unknown> = Promise.resolve()
  const inTurn = <T>(task: () => Promise<T>): Promise<T> => {
    const turn = copying.then(task)
    copying = turn.catch(() => {})
    return turn
  }
  const copyTo = async (browser: Connection) =>
    browser.send('Storage.setCookies', { cookies: (await store.getAllCookies()).map(toBrowser) })
  async function takeBack(browser: Connection) {
    const { cookies } = await browser.send('Storage.getCookies')
    for (const cookie of cookies) await store.putCookie(fromBrowser(cookie))
    saveSoon()
  }

  let saving: NodeJS.Timeout | undefined
  async function save() {
    if (!saving) return
    clearTimeout(saving)
    saving = undefined
    if (!secrets.available()) return
    const lasting = (await store.getAllCookies()).filter((cookie) => cookie.isPersistent())
    const temporary = `${file}.tmp`
    await writeFile(temporary, secrets.encrypt(JSON.stringify(lasting)), { mode: 0o600 })
    await rename(temporary, file)
  }
  let saved: Promise<unknown> = Promise.resolve()
  const flush = () => {
    saved = saved.then(save).catch((error) => console.warn('[session] cookies not saved:', error.message))
    return saved.then(() => {})
  }
  const saveSoon = () => {
    saving ??= setTimeout(flush, SAVE_AFTER_MS).unref()
  }

  return {
    header: (url) => jar.getCookieStringSync(url),
    take(lines, url) {
      for (const line of lines) jar.setCookieSync(line, url, { ignoreError: true })
      if (!lines.length) return
      saveSoon()
      for (const browser of borrowers.keys()) void inTurn(() => copyTo(browser)).catch(() => {})
    },
    async clear() {
      await store.removeAllCookies()
      saveSoon()
      await Promise.all([...borrowers.keys()].map((browser) => inTurn(() => browser.send('Storage.clearCookies'))))
      await flush()
    },
    async lend(browser) {
      borrowers.set(browser, (borrowers.get(browser) ?? 0) + 1)
      await inTurn(() => copyTo(browser))
      return {
        takeBack: () => inTurn(() => takeBack(browser)),
        end: () =>
          inTurn(async () => {
            const others = (borrowers.get(browser) ?? 1) - 1
            if (others) borrowers.set(browser, others)
            else borrowers.delete(browser)
            await takeBack(browser)
            if (!others) await browser.send('Storage.clearCookies')
          }),
      }
    },
    flush,
  }
}

async function readCookies(file: string, secrets: Secrets): Promise<Cookie[]> {
  try {
    const list: unknown[] = JSON.parse(secrets.decrypt(await readFile(file)))
    return list.flatMap((entry) => Cookie.fromJSON(entry) ?? [])
  } catch (error) {
    // The user signs in again.
    if ((error as NodeJS.ErrnoException).code !== 'ENOENT') console.warn('[session] saved cookies are not readable')
    return []
  }
}

const SAME_SITE: Record<string, Protocol.Network.CookieSameSite> = { strict: 'Strict', lax: 'Lax', none: 'None' }

function toBrowser(cookie: Cookie): Protocol.Network.CookieParam {
  const { key, value, domain, path, secure, httpOnly, hostOnly, sameSite = '' } = cookie
  const expires = cookie.isPersistent() ? cookie.expiryTime() : undefined
  return {
    name: key,
    value,
    path: path ?? '/',
    secure,
    httpOnly,
    // The browser refuses "None" without encryption, and the whole list with it.
    sameSite: sameSite === 'none' && !secure ? undefined : SAME_SITE[sameSite],
    ...(hostOnly ? { url: `${secure ? 'https' : 'http'}://${domain}/` } : { domain: `.${domain}` }),
    ...(expires === undefined ? {} : { expires: expires / 1000 }),
  }
}

function fromBrowser(cookie: Protocol.Network.Cookie): Cookie {
  const { name, value, domain, path, secure, httpOnly, session, expires, sameSite } = cookie
  return new Cookie({
    key: name,
    value,
    domain: domain.replace(/^\./, ''),
    hostOnly: !domain.startsWith('.'),
    path,
    secure,
    httpOnly,
    sameSite: sameSite?.toLowerCase(),
    expires: session ? 'Infinity' : new Date(expires * 1000),
  })
}
