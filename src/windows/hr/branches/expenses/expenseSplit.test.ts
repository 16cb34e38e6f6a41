import { expect, test } from 'vitest'
import { expenseSplit } from './expenseSplit'

const typed = { 1: '2.5', 2: '', 4: '0', 5: '3' }
const weights = { 1: 2.5, 5: 3 }

test.each([
  { name: 'by hand: whoever has a value above 0', rule: 'fixed', typed, split: { branch_ids: [1, 5], weights } },
  { name: 'by sales: everybody, whatever was typed', rule: 'sales', typed, split: { branch_ids: [1, 2, 5], weights } },
  { name: 'by hand, nothing typed', rule: 'area', typed: {}, split: { branch_ids: [], weights: {} } },
] as const)('a shared expense falls on the branches $name', ({ rule, typed, split }) =>
  expect(expenseSplit(rule, typed, [1, 2, 5])).toEqual({ rule, ...split }),
)
