import { expect, test } from 'vitest'
import type { RawExchange } from '../../platform/types'
import { buildRequestUrl, classifyResponse, encodeMultipart, requestHeaders } from './httpCore'

const redirect = (location: string | null): Partial<RawExchange> => ({ status: 302, location })
const page = { status: 200, contentType: 'Text/HTML' }
const json = { status: 200, contentType: 'application/json; charset=utf-8' }

test.each([
  ['an empty 2xx', { status: 204 }, '', { ok: true, status: 204, data: null }],
  ['an empty 404', { status: 404 }, '', { ok: false, failure: 'http', status: 404, data: null }],
  ['a list', json, '[1]', { ok: true, status: 200, data: [1] }],
  ['the sign-in page', redirect('/x?next=/Login'), '', { ok: false, failure: 'unauthenticated', status: 302 }],
  ['a redirect to nowhere', redirect(null), '', { ok: false, failure: 'unauthenticated', status: 302 }],
  [
    'the password page before the sign-in page',
    redirect('/change-password?next=/login'),
    '',
    { ok: false, failure: 'password_change_required', status: 302 },
  ],
  [
    'any other page',
    redirect('https://login.example/home'),
    '',
    { ok: false, failure: 'http', status: 403, data: { success: false, error: 'ليست لديك صلاحية لهذه الصفحة' } },
  ],
  ['an error page', { ...page, status: 500 }, '<html>', { ok: false, failure: 'http', status: 500, data: null }],
  ['a page', page, '<html>', { ok: false, failure: 'invalid_response', status: 200, detail: 'content-type Text/HTML' }],
  [
    'text of no type',
    { status: 200 },
    '{}',
    { ok: false, failure: 'invalid_response', status: 200, detail: 'content-type none' },
  ],
  [
    'broken JSON on a 500',
    { ...json, status: 500 },
    '{',
    { ok: false, failure: 'invalid_response', status: 500, detail: 'malformed json' },
  ],
  [
    'a temporary password',
    { ...json, status: 403 },
    '{"code":"password_change_required"}',
    { ok: false, failure: 'password_change_required', status: 403 },
  ],
  [
    'another 403',
    { ...json, status: 403 },
    '{"error":"لا"}',
    { ok: false, failure: 'http', status: 403, data: { error: 'لا' } },
  ],
])('an answer with %s', (_, exchange, body, expected) => {
  const answer = { status: 200, location: null, contentType: null, ...exchange, body: Buffer.from(body) }
  expect(classifyResponse(answer)).toEqual(expected)
})

test('a request address repeats the name of a list', () => {
  const query = { ids: [1, 2], active: true, q: 'كابل شحن', empty: '' }
  const url = new URL(buildRequestUrl(' HTTPS://Shop.example/ ', { path: '/orders/data', query }))
  expect(url.origin + url.pathname).toBe('https://shop.example/orders/data')
  expect([...url.searchParams]).toEqual([
    ['ids', '1'],
    ['ids', '2'],
    ['active', 'true'],
    ['q', 'كابل شحن'],
    ['empty', ''],
  ])
})

test('a body of null is a body', () => {
  expect(requestHeaders({ method: 'POST', path: '/pos/x', body: null })).toHaveProperty('Content-Type')
  expect(requestHeaders({ method: 'POST', path: '/pos/x' })).not.toHaveProperty('Content-Type')
})

test('a form reads back as it was given', async () => {
  const file = (field: string, type: 'image/jpeg' | 'application/pdf', bytes: number[]) => ({
    field,
    name: 'never-sent.exe',
    type,
    data: new Uint8Array(bytes),
  })
  const { body, contentType } = encodeMultipart({
    fields: [
      ['name', 'كابل\r\nشحن'],
      ['a"; x="\r\nb', '2'],
    ],
    file: file('image', 'image/jpeg', [255, 13, 10]),
    files: [file('invoice', 'application/pdf', [0])],
  })
  const form = await new Response(new Uint8Array(body), { headers: { 'content-type': contentType } }).formData()
  const parts = [...form].map(([name, value]) =>
    typeof value === 'string' ? [name, value] : [name, value.name, value.type],
  )
  expect(parts).toEqual([
    ['name', 'كابل\r\nشحن'],
    ['a"; x="\r\nb', '2'],
    ['image', 'upload.jpg', 'image/jpeg'],
    ['invoice', 'upload.pdf', 'application/pdf'],
  ])
  const image = await (form.get('image') as File).arrayBuffer()
  expect([...new Uint8Array(image)]).toEqual([255, 13, 10])
})
