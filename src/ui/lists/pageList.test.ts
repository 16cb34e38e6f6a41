import { expect, test } from 'vitest'
import { pageList } from './pageList'

test.each([
  { page: 1, of: 0, shows: '' },
  { page: 3, of: 5, shows: '1 2 3 4 5' },
  { page: 1, of: 10, shows: '1 2 3 4 … 10' },
  { page: 4, of: 10, shows: '1 … 3 4 5 … 10' },
  { page: 5, of: 10, shows: '1 … 4 5 6 … 10' },
  { page: 8, of: 10, shows: '1 … 7 8 9 10' },
  { page: 10, of: 10, shows: '1 … 7 8 9 10' },
])('page $page of $of shows $shows', ({ page, of, shows }) =>
  expect(
    pageList(page, of)
      .map((entry) => (entry === 'gap' ? '…' : entry))
      .join(' '),
  ).toBe(shows),
)
