/*
 * Tests the server session against a real HTTP server on a free loopback port and a cookie store
 * in a temporary folder, both made anew for each test. A test assigns `respond`, sends requests
 * through `session`, then looks at the results and at the cookies, in memory or as a second store
 * reads them from disk. The order matters where a test holds an answer back or breaks a
 * connection: the handler has to be in place before the request is sent.
 */
import { mkdtemp, rm } from 'node:fs/promises'
import { createServer, type IncomingMessage, type Server, type ServerResponse } from 'node:http'
import type { AddressInfo } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setTimeout } from 'node:timers/promises'
import { gzipSync } from 'node:zlib'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { fillDisk } from '../test/platform/fullDisk'
import { type Cookies, openCookies } from './cookies'
import { openSecrets } from './secrets'
import { createServerSession } from './serverSession'
import type { Secrets, ServerSession } from './types'

let server: Server
let address: string
/**
 * Assigned by each test, sometimes twice, to change the answers halfway.
 */
let respond: (request: IncomingMessage, response: ServerResponse) => void
let folder: string
let secrets: Secrets
let cookies: Cookies
let session: ServerSession

/**
 * With both calls failing and 'linux' as the system, `openSecrets` keeps its key in the test's
 * folder. The key store of the machine is not touched, and `reopen` can go on with the same
 * secrets.
 */
const noKeyStore = { read: () => Promise.reject(new Error('none')), write: () => Promise.reject(new Error('none')) }

beforeEach(async () => {
  // The arrow function looks `respond` up at each request; handing over `respond` itself would fix
  // the value it has before the test assigns one.
  server = createServer((request, response) => respond(request, response))
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve))
  address = `http://127.0.0.1:${(server.address() as AddressInfo).port}`
  folder = await mkdtemp(join(tmpdir(), 'session-'))
  secrets = await openSecrets(folder, noKeyStore, 'linux')
  cookies = await openCookies(join(folder, 'session'), secrets)
  // No foreign writes, so `writesInProgress` depends on the session's own count alone.
  session = createServerSession(cookies, () => 0)
})
afterEach(async () => {
  server.closeAllConnections()
  server.close()
  await rm(folder, { recursive: true })
})

const cookieIn = (jar: Cookies) => jar.forRequest(address).header
/** As the next start finds them. */
const reopen = () => openCookies(join(folder, 'session'), secrets)
const get = (path: string, timeoutMs = 5_000) => session.request(address + path, { method: 'GET', timeoutMs })
const post = (body: string) =>
  session.request(`${address}/save`, { method: 'POST', body: Buffer.from(body), timeoutMs: 5_000 })

test('redirects are reported with their cookies, not followed', async () => {
  respond = ({ headers }, response) => {
    response.writeHead(302, { location: '/login?next=1', 'set-cookie': 'a=1; Path=/' }).end(headers.cookie)
  }
  // The relative location comes back absolute, and the cookie is taken although the redirect's
  // body is never read.
  expect(await get('/orders')).toEqual({
    status: 302,
    location: `${address}/login?next=1`,
    contentType: null,
    body: new Uint8Array(),
  })
  expect(cookieIn(cookies)).toBe('a=1')
})

test('the time-out covers the body, too', async () => {
  // Writes without ending: the headers arrive at once, so only the reading of the body is left for
  // the 200 ms to cut off.
  respond = (_, response) => response.write('the first half')
  await expect(get('/slow', 200)).rejects.toMatchObject({ name: 'NetTimeoutError', message: 'request timed out' })
})

test('packed answers arrive unpacked', async () => {
  respond = ({ headers }, response) => {
    expect(headers['accept-encoding']).toContain('gzip')
    response.writeHead(200, { 'content-type': 'text/plain', 'content-encoding': 'gzip' }).end(gzipSync('نص'))
  }
  const { body, contentType } = await get('/')
  expect([Buffer.from(body).toString(), contentType]).toEqual(['نص', 'text/plain'])
})

test('a kept connection that the server has just closed costs a reader nothing', async () => {
  let requests = 0
  respond = ({ socket }, response) => {
    requests++
    // Request 1 leaves its connection open, request 2 comes in on it and is reset, and request 3
    // is the repetition on a fresh connection. Two calls thus make three requests.
    if (requests === 2) socket.resetAndDestroy()
    else response.end('ok')
  }
  await get('/')
  expect((await get('/')).status).toBe(200)
  expect(requests).toBe(3)
})

test('writes are counted, and refused while the host closes', async () => {
  const bodies: string[] = []
  respond = (request, response) => {
    expect(session.writesInProgress()).toBe(true)
    request.on('data', (data) => bodies.push(String(data))).on('end', () => response.end())
  }
  await post('first')
  expect(session.writesInProgress()).toBe(false)
  // The session asks `mayWrite` at each request, so replacing it takes effect at once.
  session.mayWrite = () => false
  await expect(post('second')).rejects.toThrow('cancelled')
  expect(bodies).toEqual(['first'])
  // A question is no change, however it is sent.
  respond = (_, response) => response.end(String(session.writesInProgress()))
  // `mayWrite` still refuses here, so this shows both that a question gets through and that it is
  // not counted while the server handles it.
  const asked = await session.request(`${address}/ask`, { method: 'POST', timeoutMs: 5_000, changesNothing: true })
  expect(Buffer.from(asked.body).toString()).toBe('false')
})

test('lasting cookies outlive the application, unless they are cleared', async () => {
  respond = (_, response) => {
    // One cookie with a lifetime, one that lasts only as long as the application, and one that is
    // expired on arrival. Only the first may be found after reopening.
    response.setHeader('set-cookie', ['stays=1; Max-Age=600; HttpOnly', 'goes=1', 'gone=1; Max-Age=0']).end()
  }
  await get('/login')
  await cookies.flush()
  const reopened = await reopen()
  expect(cookieIn(reopened)).toBe('stays=1')
  await reopened.clear()
  expect(cookieIn(await reopen())).toBe('')
})

/** Answers each request with the session in its path, those to /late when they are released. */
function sessions(): { late: Promise<void>; release(): void } {
  // Both are replaced later: `isLate` at once by the promise below, `release` when a request to
  // /late/ arrives.
  let isLate = () => {}
  let release = () => {}
  const late = new Promise<void>((resolve) => {
    isLate = resolve
  })
  respond = ({ url = '' }, response) => {
    // The last part of the path is the user: /login/ali sets user=ali.
    const answer = () => response.setHeader('set-cookie', `user=${url.split('/').at(-1)}; Path=/; Max-Age=600`).end()
    if (url.startsWith('/late/')) {
      release = answer
      isLate()
    } else {
      answer()
    }
  }
  // The wrapper reads `release` when it is called. Returning the variable itself would hand out
  // the empty function it starts with.
  return { late, release: () => release() }
}
const signIn = (user: string) =>
  session.request(`${address}/login/${user}`, { method: 'POST', timeoutMs: 5_000, startsSession: true })

// The request to /late/ali leaves with ali's cookie and is held until the session has changed. Its
// answer then sets user=ali last of all, and still must not win, neither in memory nor on disk.
test.each([
  { name: 'a sign-out', next: () => session.clearCookies(), cookie: '' },
  { name: 'the sign-in of another user', next: () => signIn('sara'), cookie: 'user=sara' },
])('an answer that comes after $name does not bring the former user back', async ({ next, cookie }) => {
  const { late, release } = sessions()
  await signIn('ali')
  const answered = get('/late/ali')
  // Without this wait the sign-out could overtake the request, and nothing would be late.
  await late
  await next()
  release()
  await answered
  expect(cookieIn(cookies)).toBe(cookie)
  await cookies.flush()
  expect(cookieIn(await reopen())).toBe(cookie)
})

test('who has signed in is on disk before the answer is given', async () => {
  sessions()
  await signIn('ali')
  await signIn('sara')
  // There is no `flush` before this, unlike in the other tests: the request itself must have
  // waited for the disk.
  expect(cookieIn(await reopen())).toBe('user=sara')
})

test('on a slow disk the answer to a sign-in is not lost', async () => {
  const begin = async (begun: Promise<void>) => {
    await begun
    await setTimeout(300)
  }
  // Saving now takes at least 300 ms, longer than the 200 ms the request has. It succeeds only
  // because the time limit ends with the last byte of the body, before the saving is waited for.
  const forRequest: Cookies['forRequest'] = (url) => {
    const exchange = cookies.forRequest(url)
    return { ...exchange, begin: (lines) => begin(exchange.begin(lines)) }
  }
  session = createServerSession({ ...cookies, forRequest }, () => 0)
  respond = (_, response) => response.end(Buffer.alloc(100_000))
  const { body } = await session.request(`${address}/login`, { method: 'POST', timeoutMs: 200, startsSession: true })
  expect(body).toHaveLength(100_000)
})

test('a sign-out lasts on a full disk', async () => {
  sessions()
  await signIn('ali')
  const disk = fillDisk()
  // The space is given back even if clearing fails.
  await session.clearCookies().finally(disk.empty)
  expect(cookieIn(await reopen())).toBe('')
})

test.each([
  { name: 'without an end', pack: (piece: Buffer) => piece, type: {} },
  { name: 'that grows when it is unpacked', pack: gzipSync, type: { 'content-encoding': 'gzip' } },
])('a reply $name is given up', async ({ pack, type }) => {
  // Both bodies have one byte more than the limit of 1,000,000. The plain one is stopped while it
  // is read; the packed one is far smaller on the way and is stopped only while it is unpacked.
  session = createServerSession(cookies, () => 0, 1_000_000)
  respond = (_, response) => response.writeHead(200, type).end(pack(Buffer.alloc(1_000_001)))
  await expect(get('/')).rejects.toMatchObject({ name: 'ReplyTooLargeError' })
})
