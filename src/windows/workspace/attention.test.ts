import { expect, test } from 'vitest'
import type { HrNotification } from '../../api/kestav/hr'
import { type AttentionSources, activeOrders, attentionItems, attentionSum, syncIssuesOf } from './attention'

const notification = (key: string, title: string, tone: HrNotification['tone'] = 'info'): HrNotification => ({
  key,
  title,
  tone,
  type: 'leave',
  body: '',
  date: '2026-12-24',
  tab: 'leave',
  person_id: 3,
  month: null,
})

test('tasks stand in order of urgency, and the sum is theirs', () => {
  const sources: AttentionSources = {
    syncIssues: syncIssuesOf({ conflicts: 0, error: 'تعذر الإرسال' }),
    orders: { data: { ordered: 4, packed: 9 } },
    stock: { data: { low: 7, out: 0 } },
    shipping: { data: { open_manifests: 2 } },
    hr: { data: [notification('a', 'أول', 'warning'), notification('a', 'مكرر'), notification('b', 'ثان')] },
  }
  const tasks = attentionItems(sources).map(({ id, title, count, tone }) => [id, count, tone, title])
  expect(tasks).toEqual([
    ['sync', 1, 'danger', expect.anything()],
    ['ordered', 4, 'danger', expect.anything()],
    ['hr:a', 1, 'warning', 'أول'],
    ['hr:b', 1, 'violet', 'ثان'],
    ['shipping', 2, 'warning', expect.anything()],
    ['low', 7, 'violet', expect.anything()],
  ])
  expect(attentionSum(sources)).toBe(16)
})

test.each<[string, AttentionSources, number | undefined]>([
  ['nothing that the rights leave out is waited for', { syncIssues: 3 }, 3],
  ['a source without an answer keeps the sum unknown', { syncIssues: 3, stock: {} }, undefined],
  ['an answer without the count is none', { syncIssues: 0, orders: { data: { all: 50 } } }, 0],
])('%s', (_name, sources, sum) => {
  expect(attentionSum(sources)).toBe(sum)
})

test.each([
  [{ ordered: 4, shipping: 2, all: 90 }, 6],
  [{ ordered: 0, all: 90 }, 0],
  [{ all: 90 }, 90],
  [undefined, undefined],
])('active orders of %j are %s', (counts, active) => {
  expect(activeOrders(counts)).toBe(active)
})
