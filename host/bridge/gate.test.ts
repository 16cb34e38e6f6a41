import { beforeEach, expect, test } from 'vitest'
import { PAGE_URL } from '../../platform/addresses'
import type { Handlers } from '../../shared/channels'
import { Work } from '../system/work'
import { createGate } from './gate'
import { trustedPage } from './trustedPage'

const CLOSING = 'انتظر إكمال إغلاق التطبيق أو إلغاءه'
const RESTORING = 'انتظر اكتمال الاستعادة قبل تغيير البيانات'
const page = { pageId: 'main', topFrame: true, url: `${PAGE_URL}?x#y` }

let work: Work
let isLeaving: boolean
let finish: () => void
let call: (group: string, method: string, argument?: unknown, sender?: typeof page) => Promise<unknown>
beforeEach(() => {
  work = new Work()
  isLeaving = false
  const answer = async () => 'served'
  const slow = () => new Promise((resolve) => (finish = () => resolve('served')))
  const handlers = {
    kestav: { request: answer, submitForm: slow },
    offline: { status: answer, retry: answer },
    config: { get: answer },
    backup: { restore: answer },
  } as unknown as Handlers
  const gate = createGate(handlers, { work, isLeaving: () => isLeaving, isTrusted: trustedPage() })
  call = (group, method, argument, sender = page) => gate(group, method, argument, sender)
})

const GET = { method: 'GET', path: '/orders/data' }
test('while the window closes, reads are served and everything else is refused', async () => {
  isLeaving = true
  work.restoring = true
  for (const [group, method, argument] of [
    ['kestav', 'request', GET],
    ['kestav', 'request', { method: 'POST', path: '/kestav-ai/api/desktop/tool', body: {} }],
    ['offline', 'status'],
    ['config', 'get'],
    ['backup', 'restore', 'password'],
  ] as const) {
    expect(await call(group, method, argument)).toBe('served')
  }
  await expect(call('kestav', 'request', { ...GET, method: 'POST' })).rejects.toThrow(CLOSING)
  // A read that is not valid counts as a change, before anybody looks at it more closely.
  await expect(call('kestav', 'request', { ...GET, path: '/etc' })).rejects.toThrow(CLOSING)
  isLeaving = false
  await expect(call('offline', 'retry', 'x')).rejects.toThrow(RESTORING)
})

test('a change counts as work until it has ended', async () => {
  const running = call('kestav', 'submitForm')
  expect(work.isRunning).toBe(true)
  finish()
  await running
  expect(work.isRunning).toBe(false)
  await expect(call('kestav', 'submitForm', {}, { ...page, topFrame: false })).rejects.toThrow('untrusted IPC sender')
  expect(work.isRunning).toBe(false)
})

test('only the top frame of the application’s own page is served', async () => {
  for (const sender of [
    { ...page, topFrame: false },
    { ...page, url: 'https://shop.example/index.html' },
    { ...page, url: `${PAGE_URL}.example` },
    { ...page, url: '' },
  ]) {
    await expect(call('config', 'get', undefined, sender)).rejects.toThrow('untrusted IPC sender')
  }
  const isDevelopmentPage = trustedPage('http://127.0.0.1:5173/')
  expect(isDevelopmentPage({ ...page, url: 'http://127.0.0.1:5173/other' })).toBe(true)
  expect(isDevelopmentPage(page)).toBe(false)
})

test('names that are no operations find nothing', async () => {
  for (const [group, method] of [
    ['constructor', 'name'],
    ['config', 'constructor'],
    ['config', 'nothing'],
  ] as const) {
    await expect(call(group, method)).rejects.toThrow('unknown operation')
  }
})
