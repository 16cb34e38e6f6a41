import { expect, test } from 'vitest'
import { exceptionChanges, type HeldPermissions } from './exceptions'

const held: HeldPermissions = new Map([
  ['view_pos', { override: null }],
  ['pay_orders', { override: 'deny' as const }],
])

test('only what differs from the stored exceptions is changed; following the roles again takes one away', () =>
  expect(
    exceptionChanges(
      { view_pos: 'inherit', pay_orders: 'inherit', edit_price: 'inherit', edit_product: 'grant' },
      held,
    ),
  ).toEqual({ pay_orders: null, edit_product: 'grant' }))
