import { expect, test } from 'vitest'
import type { KestavFailure } from '../../shared/ipc'
import { apiErrorFromFailure, KestavApiError, notifyApiOutcome, onApiOutcome, toApiError } from './errors'

const http = (status: number, data?: KestavFailure['data']): KestavFailure => ({
  ok: false,
  failure: 'http',
  status,
  data,
})

test.each([
  {
    name: 'an ended session hides the server text',
    reply: http(401, { message: 'نص' }),
    kind: 'unauthenticated',
    text: 'انتهت الجلسة، سجّل الدخول من جديد.',
  },
  {
    name: 'wrong sign-in data',
    reply: http(401, { code: 'invalid_credentials', error: 'كلمة خطأ' }),
    kind: 'invalid_credentials',
    text: 'كلمة خطأ',
  },
  {
    name: 'the code rate_limited wins over the status',
    reply: http(400, { code: 'rate_limited' }),
    kind: 'rate_limited',
    text: 'محاولات كثيرة، انتظر قليلاً ثم أعد المحاولة.',
  },
  {
    name: 'an English error hides an Arabic message',
    reply: http(422, { error: 'bad', message: 'نص' }),
    kind: 'validation',
    text: 'البيانات المدخلة غير صحيحة.',
  },
  {
    name: 'an error that is no text does not',
    reply: http(409, { error: 7, msg: 'الطلب REF-2 مدفوع' }),
    kind: 'conflict',
    text: 'الطلب REF-2 مدفوع',
  },
  { name: 'gone', reply: http(410), kind: 'not_found', text: 'العنصر المطلوب غير موجود أو تم حذفه.' },
  { name: 'odd status', reply: http(418), kind: 'server', text: 'حدث خطأ في خادم KESTAV. أعد المحاولة لاحقاً.' },
  {
    name: "the host's detail is not shown",
    reply: { ok: false, failure: 'timeout', detail: 'نص تقني' } as const,
    kind: 'timeout',
    text: 'استغرق KESTAV وقتاً طويلاً في الرد. أعد المحاولة.',
  },
])('$name: $kind', ({ reply, kind, text }) => {
  expect(apiErrorFromFailure(reply)).toMatchObject({ kind, message: text })
})

test('the detail is for developers: the start of the body, "null" for none', () => {
  expect(apiErrorFromFailure(http(500, { text: 'x'.repeat(2_000) })).detail).toHaveLength(500)
  expect(apiErrorFromFailure(http(500, null)).detail).toBe('null')
  expect(apiErrorFromFailure(http(500, 'plain')).detail).toBeUndefined()
  expect(toApiError('plain')).toMatchObject({ kind: 'invalid_response', detail: 'plain' })
})

test.each([
  { thrown: 'حصة هذا الجهاز لا تكفي', shows: 'حصة هذا الجهاز لا تكفي' },
  { thrown: 'invalid print request', shows: 'رد غير متوقع من KESTAV.' },
])('what the host says for users is shown: $thrown', ({ thrown, shows }) =>
  expect(toApiError(new Error(thrown)).message).toBe(shows),
)

test('a listener hears outcomes until it is removed', () => {
  const heard: unknown[] = []
  const stop = onApiOutcome((outcome) => heard.push(outcome))
  const error = new KestavApiError('network')
  notifyApiOutcome(error)
  notifyApiOutcome(null)
  stop()
  stop()
  notifyApiOutcome(null)
  expect(heard).toEqual([error, null])
})
