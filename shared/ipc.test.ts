import { expect, test } from 'vitest'
import {
  kestavFormSchema,
  kestavPagePathSchema,
  kestavRequestSchema,
  rememberIdentitySchema,
  requestPathSchema,
  serverUrlSchema,
  transcriptionInputSchema,
} from './ipc'

type Schema = {
  safeParse(value: unknown): { success: boolean; data?: unknown; error?: { issues: { message: string }[] } }
}
const problem = (schema: Schema, value: unknown) => schema.safeParse(value).error?.issues[0]?.message

test.each([
  ['/api/branch/list', undefined],
  ['/api/branch/listing', undefined],
  ['/orders/a..b', undefined],
  ['/api/branch', 'path not allowed'],
  ['/orders/12//items', 'path traversal'],
  ['/orders/../admin', 'path traversal'],
  ['/orders/%2E%2e/admin', 'path traversal'],
  ['/orders/.%2E', 'path traversal'],
  ['/orders/12?x=1', 'invalid characters'],
  ['/orders/طلب', 'invalid characters'],
  ['//evil.example/orders/', 'path traversal'],
])('the path %s: %s', (path, expected) => expect(problem(requestPathSchema, path)).toBe(expected))

const get = { method: 'GET', path: '/orders/data' }
test.each([
  ['a plain read', get, true],
  ['a list of 100 values', { ...get, query: { ids: Array(100).fill(1), all: true } }, true],
  ['a list of 101 values', { ...get, query: { ids: Array(101).fill(1) } }, false],
  ['a text of 501 characters', { ...get, query: { q: 'x'.repeat(501) } }, false],
  ['an object in the query', { ...get, query: { q: {} } }, false],
  ['an endless number in the query', { ...get, query: { q: Number.POSITIVE_INFINITY } }, false],
  ['an endless number in the body', { ...get, body: { a: [Number.NaN] } }, false],
  ['a body of null', { ...get, body: null }, true],
  ['an unknown field', { ...get, headers: {} }, false],
  ['a time-out of 999', { ...get, timeoutMs: 999 }, false],
  ['a time-out of 60,001', { ...get, timeoutMs: 60_001 }, false],
  ['another method', { ...get, method: 'PUT' }, false],
])('a request with %s', (_, request, isValid) => expect(kestavRequestSchema.safeParse(request).success).toBe(isValid))

const file = (field: string, megabytes = 0) => ({
  field,
  name: 'صورة.png',
  type: 'image/png',
  data: new Uint8Array(megabytes * 1024 * 1024),
})
const form = { path: '/inventory/api/products', fields: [['name', 'x']], timeoutMs: 120_000 }
test.each([
  [
    '40 files of 30 MiB together',
    { ...form, files: Array.from({ length: 40 }, (_, i) => file(`f_${i}`, 0.75)) },
    undefined,
  ],
  ['a file over 8 MiB', { ...form, file: file('a', 8.1) }, 'file too large'],
  ['more than 32 MiB', { ...form, files: ['a', 'b', 'c', 'd', 'e'].map((name) => file(name, 7)) }, 'uploads too large'],
  ['one field twice', { ...form, file: file('a'), files: [file('a')] }, 'duplicate file field'],
])('a form with %s', (_, value, expected) => expect(problem(kestavFormSchema, value)).toBe(expected))

test('a form file is bytes under a plain field name', () => {
  expect(kestavFormSchema.safeParse({ ...form, file: { ...file('a'), data: 'AAAA' } }).success).toBe(false)
  for (const field of ['Photo', '1a', 'a-b', '']) {
    expect(kestavFormSchema.safeParse({ ...form, file: file(field) }).success).toBe(false)
  }
})

test.each([
  [' HTTPS://Shop.Example:443/ ', 'https://shop.example'],
  ['http://10.0.0.5:8080', 'http://10.0.0.5:8080'],
  ['shop.example', 'invalid url'],
  ['ftp://shop.example', 'http or https only'],
  ['https://shop.example/app', 'origin only'],
  ['https://user:secret@shop.example', 'origin only'],
])('the server address %s: %s', (address, expected) => {
  const result = serverUrlSchema.safeParse(address)
  expect(result.success ? result.data : result.error.issues[0]?.message).toBe(expected)
})

test('an identity is stored as the server knows it', () => {
  expect(rememberIdentitySchema.parse({ tenantSlug: ' Al-Noor ', username: ' سارة ' })).toEqual({
    tenantSlug: 'al-noor',
    username: 'سارة',
  })
  expect(rememberIdentitySchema.safeParse({ tenantSlug: '-noor', username: 'x' }).success).toBe(false)
  expect(rememberIdentitySchema.safeParse({ tenantSlug: 'noor', username: '  ' }).success).toBe(false)
})

test.each([
  ['/orders/12', true],
  ['/inventory/smart-audit', true],
  ['/inventory/smart-audit?session=12', true],
  ['/inventory/', true],
  ['/inventory/smart-audit?session=012', false],
  ['/orders/', false],
  ['/inventory/report/5/edit', false],
  ['/orders/12\n', false],
])('the server page %j may be opened: %s', (path, isAllowed) =>
  expect(kestavPagePathSchema.safeParse(path).success).toBe(isAllowed),
)

test('a recording holds more than its header', () => {
  const recording = (length: number) => ({ data: new Uint8Array(length), type: 'audio/wav' })
  expect(transcriptionInputSchema.safeParse(recording(44)).success).toBe(false)
  expect(transcriptionInputSchema.safeParse(recording(45)).success).toBe(true)
})
