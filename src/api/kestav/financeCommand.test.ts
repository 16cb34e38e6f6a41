/*
 * Runs finance, cash shift, expense and customer calls against a fake host and checks what they
 * send, which replies they accept and what they print. Each test sets up its own host with
 * `fakeHost` first, then reads the recorded `requests` or `calls`, or how the promise settles.
 * Where the reply doesn't matter, `catch` keeps a rejection from ending the test before the
 * request is checked.
 */
import { afterEach, expect, test, vi } from 'vitest'
import type { JsonValue } from '../../../shared/ipc'
import { fakeHost, success } from '../fakeHost'
import { cashShifts } from './cashShifts'
import { customers } from './customers'
import { expenses } from './expenses'
import { finance } from './finance'

afterEach(() => vi.unstubAllGlobals())

const UUID = /^[0-9a-f-]{36}$/

test('operation and key of a finance command win over fields of the same name', async () => {
  const { requests } = fakeHost({ answer: success({ success: true, data: null }) })
  const fields = { operation: 'other', idempotency_key: 'other', amount: '5', missing: undefined }
  await finance.command('period.close', fields)
  await finance.command('period.close', fields)
  // Here the caller gives the key, which has to beat the 'other' in `fields`; the two finance
  // calls above are given none, so their keys must differ.
  await cashShifts.command('cash_shift.open', fields, 'key').catch(() => null)
  const [first, second, shift] = requests.map((request) => request.body) as { idempotency_key: string }[]
  // `toEqual` ignores undefined members, so `missing` passes whether it is dropped or kept as
  // undefined.
  expect(first).toEqual({ operation: 'period.close', idempotency_key: expect.stringMatching(UUID), amount: '5' })
  expect(second?.idempotency_key).not.toBe(first?.idempotency_key)
  expect(shift).toMatchObject({ operation: 'cash_shift.open', idempotency_key: 'key' })
})

test('a confirmed command counts, whatever else the server says', async () => {
  // `success: true` is enough to resolve, with no data or with `[4]`; the reply without `success`
  // further down has to reject.
  const replies: JsonValue[] = [{ success: true }, { success: true, data: [4] }]
  for (const reply of replies) {
    fakeHost({ answer: success(reply) })
    await finance.command('period.close', { year: 2026, month: 1 })
  }
  fakeHost({ answer: success({ data: null }) })
  await expect(finance.command('period.close', {})).rejects.toMatchObject({ kind: 'invalid_response' })
})

test('empty filters are sent, empty dates of a statement are not', async () => {
  const { requests, calls } = fakeHost()
  const filter = { search: ' ', category: '', dateFrom: '', dateTo: '', sort: 'date' as const, page: 1, pageSize: 25 }
  await expenses.list({ ...filter, tab: 'all' }).catch(() => null)
  await customers.accountHistory(7, 1, 25, { date_from: '', date_to: '2026-01-31' }).catch(() => null)
  await finance.printReport('balance-sheet', '', '2026-01-31')
  // The search of one space arrives as '', and `treasury_account_id` is sent although the filter
  // has none. Printing is recorded in `calls`, so there is no third request.
  expect(requests.map((request) => request.query)).toEqual([
    {
      tab: 'all',
      search: '',
      category: '',
      treasury_account_id: '',
      date_from: '',
      date_to: '',
      sort: 'date',
      page: 1,
      page_size: 25,
    },
    { page: 1, page_size: 25, date_to: '2026-01-31' },
  ])
  expect(calls).toEqual(['print {"kind":"finance_report","report":"balance-sheet","date_to":"2026-01-31"}'])
})

test('an older host keeps no customer commands to review', async () => {
  fakeHost({ withoutRecovery: true })
  expect(await customers.savedCommands()).toEqual({ available: false, items: [] })
  await expect(customers.recoverCommand('key')).rejects.toMatchObject({
    kind: 'refused',
    message: 'حدّث تطبيق KESTAV لاسترجاع طلبات الحفظ',
  })
})
