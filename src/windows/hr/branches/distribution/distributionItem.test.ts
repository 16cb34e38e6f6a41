import { expect, test } from 'vitest'
import { distributionItemState } from './distributionItem'

const item = { state: 'waiting', error: null, verdict: 'ready', reason: '' }

test.each([
  { name: 'one that can run', item, text: 'جاهز', bad: false },
  {
    name: 'one that has run, though it could not run again',
    item: { ...item, state: 'done', verdict: 'blocked', reason: 'الكمية' },
    text: 'تم',
    bad: false,
  },
  {
    name: 'one that failed and is still blocked',
    item: { ...item, state: 'failed', error: 'الرصيد', verdict: 'blocked', reason: 'الكمية' },
    text: 'فشل: الرصيد',
    bad: true,
  },
  {
    name: 'one that can’t run',
    item: { ...item, verdict: 'blocked', reason: 'الكمية' },
    text: 'محجوب: الكمية',
    bad: true,
  },
])('the state of an item: $name', ({ item, text, bad }) => expect(distributionItemState(item)).toEqual({ text, bad }))
