import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import { testDesktop, testServer, testUserData } from '../../test/host/testDesktop'
import { setServerUrl } from '../system/config'
import { fetchKestavImage, sendKestavForm, sendKestavNetworkRequest } from './kestavHttp'
import { resolveImage } from './media'

let server: Awaited<ReturnType<typeof testServer>>
let data: Awaited<ReturnType<typeof testUserData>>
const received: { method?: string; url?: string; headers: Record<string, unknown>; body: string }[] = []
beforeAll(async () => {
  void testDesktop()
  vi.spyOn(console, 'log').mockImplementation(() => {})
  data = await testUserData()
  server = await testServer(async (request, response) => {
    const chunks: Buffer[] = []
    for await (const chunk of request) chunks.push(chunk)
    const { method, url, headers } = request
    received.push({ method, url, headers, body: Buffer.concat(chunks).toString('utf8') })
    if (url === '/pos/silent') return
    if (url === '/pos/cut') return void request.socket.destroy()
    if (url === '/media/page.png') return void response.writeHead(200, { 'content-type': 'text/html' }).end('<html>')
    if (url === '/media/moved.png') return void response.writeHead(302, { location: '/login' }).end()
    const type = url?.startsWith('/pos/') ? 'application/json' : 'image/png'
    response.writeHead(200, { 'content-type': type }).end('[1]')
  })
  await setServerUrl(server.url)
})
afterAll(async () => {
  server.close()
  await data.remove()
})
beforeEach(() => {
  received.length = 0
})

test('a request carries the client’s name and its body as JSON', async () => {
  const request = { method: 'POST', path: '/pos/create-order', query: { a: [1, 2] }, body: { name: 'كابل' } } as const
  expect(await sendKestavNetworkRequest({ ...request, query: { a: [1, 2] } })).toEqual({
    ok: true,
    status: 200,
    data: [1],
  })
  expect(received[0]).toMatchObject({
    method: 'POST',
    url: '/pos/create-order?a=1&a=2',
    body: '{"name":"كابل"}',
    headers: { accept: 'application/json', 'x-kestav-client': `management-desktop/${APP_VERSION}` },
  })
})

test('time-out and lost connection are told apart', async () => {
  expect(await sendKestavNetworkRequest({ method: 'GET', path: '/pos/silent', timeoutMs: 50 })).toEqual({
    ok: false,
    failure: 'timeout',
    detail: 'request timed out',
  })
  expect(await sendKestavNetworkRequest({ method: 'GET', path: '/pos/cut' })).toMatchObject({ failure: 'network' })
})

test('a request bound to another server is not sent', async () => {
  const request = { method: 'POST', path: '/pos/create-order' } as const
  expect(await sendKestavNetworkRequest(request, 'https://other.example')).toEqual({
    ok: false,
    failure: 'unauthenticated',
    detail: 'تغيّر خادم KESTAV؛ لم تُرسل العملية.',
  })
  expect(received).toEqual([])
})

test('an upload goes out as a form', async () => {
  await sendKestavForm({ path: '/pos/upload', fields: [['a', 'ب']] })
  expect(received[0]?.headers['content-type']).toMatch(/^multipart\/form-data; boundary=/)
  expect(received[0]?.body).toContain('name="a"\r\n\r\nب\r\n')
})

test.each([
  ['/uploads/products/12/photo.JPG', '/uploads/products/12/photo.JPG'],
  ['/uploads/a%2Fb.png', '/uploads/a%2Fb.png'],
  ['/uploads/photo.svg', null],
  ['/orders/photo.png', null],
  ['/static//x.png', null],
  ['/static/%252e%252e/x.png', null],
  ['/static/a%20b.png', null],
  ['/static/%D8%A3.png', null],
  ['/static/%E0%A4%A.png', null],
  [`/static/${'x'.repeat(389)}.png`, null],
])('the image address %s asks the server for %s', async (path, asked) => {
  const image = await resolveImage(new URL(`kestav-media://anything${path}`))
  expect([received[0]?.url ?? null, image?.type ?? null]).toEqual([asked, asked && 'image/png'])
})

test('a page or a redirect is no image', async () => {
  expect(await fetchKestavImage('/media/page.png')).toBe(null)
  expect(await fetchKestavImage('/media/moved.png')).toBe(null)
})
