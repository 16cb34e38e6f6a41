import { expect, test } from 'vitest'
import { KestavApiError } from '../../api/errors'
import { createNewsFilter } from './useConnectionWatcher'

test('a request that runs out of time after a later one was answered tells nothing', () => {
  const isNews = createNewsFilter()
  const timeout = new KestavApiError('timeout')
  expect(isNews(timeout, 1_000)).toBe(true)
  expect(isNews(null, 5_000)).toBe(true)
  expect(isNews(timeout, 3_000)).toBe(false)
  // A refusal is an answer, too; a late one takes nothing back.
  expect(isNews(new KestavApiError('conflict'), 4_000)).toBe(true)
  expect(isNews(timeout, 4_500)).toBe(false)
  expect(isNews(timeout, 6_000)).toBe(true)
})
