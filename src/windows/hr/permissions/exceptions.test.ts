import { expect, test } from 'vitest'
import { exceptionChanges, type HeldPermissions, withChoice } from './exceptions'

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

test('a choice that was taken back does not undo what a colleague denies meanwhile', () => {
  const denied = withChoice({}, held, 'edit_price', 'deny')
  expect(exceptionChanges(denied, held)).toEqual({ edit_price: 'deny' })
  const takenBack = withChoice(denied, held, 'edit_price', 'inherit')
  expect(exceptionChanges(takenBack, new Map([...held, ['edit_price', { override: 'deny' as const }]]))).toEqual({})
})
