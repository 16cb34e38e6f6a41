import { mkdtemp, rm } from 'node:fs/promises'
import { createServer, type IncomingMessage, type Server, type ServerResponse } from 'node:http'
import type { AddressInfo } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { gzipSync } from 'node:zlib'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { type Cookies, openCookies } from './cookies'
import { openSecrets } from './secrets'
import { createServerSession } from './serverSession'
import type { Secrets, ServerSession } from './types'

let server: Server
let address: string
let respond: (request: IncomingMessage, response: ServerResponse) => void
let folder: string
let secrets: Secrets
let cookies: Cookies
let session: ServerSession

const noKeyStore = { read: () => Promise.reject(new Error('none')), write: () => Promise.reject(new Error('none')) }

beforeEach(async () => {
  server = createServer((request, response) => respond(request, response))
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve))
  address = `http://127.0.0.1:${(server.address() as AddressInfo).port}`
  folder = await mkdtemp(join(tmpdir(), 'session-'))
  secrets = await openSecrets(folder, noKeyStore, 'linux')
  cookies = await openCookies(join(folder, 'session'), secrets)
  session = createServerSession(cookies, () => 0)
})
afterEach(async () => {
  server.closeAllConnections()
  server.close()
  await rm(folder, { recursive: true })
})

const get = (path: string, timeoutMs = 5_000) => session.request(address + path, { method: 'GET', timeoutMs })
const post = (body: string) =>
  session.request(`${address}/save`, { method: 'POST', body: Buffer.from(body), timeoutMs: 5_000 })

test('redirects are reported with their cookies, not followed', async () => {
  respond = ({ headers }, response) => {
    response.writeHead(302, { location: '/login?next=1', 'set-cookie': 'a=1; Path=/' }).end(headers.cookie)
  }
  expect(await get('/orders')).toEqual({
    status: 302,
    location: `${address}/login?next=1`,
    contentType: null,
    body: new Uint8Array(),
  })
  expect(cookies.header(address)).toBe('a=1')
})

test('the time-out covers the body, too', async () => {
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
  session.mayWrite = () => false
  await expect(post('second')).rejects.toThrow('cancelled')
  expect(bodies).toEqual(['first'])
})

test('lasting cookies outlive the application, unless they are cleared', async () => {
  respond = (_, response) => {
    response.setHeader('set-cookie', ['stays=1; Max-Age=600; HttpOnly', 'goes=1', 'gone=1; Max-Age=0']).end()
  }
  await get('/login')
  await cookies.flush()
  const reopened = await openCookies(join(folder, 'session'), secrets)
  expect(reopened.header(address)).toBe('stays=1')
  await reopened.clear()
  expect((await openCookies(join(folder, 'session'), secrets)).header(address)).toBe('')
})
