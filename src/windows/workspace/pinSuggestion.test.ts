import { beforeEach, expect, test } from 'vitest'
import type { Permission, Session } from '../../../shared/session'
import { SessionStore } from '../../state/session'
import type { WindowId } from '../../state/windows'
import { findPinSuggestion } from './pinSuggestion'

const permissions: Permission[] = ['can_see_orders', 'manage_customers', 'can_manage_inventory']
beforeEach(() => SessionStore.setState({ session: { permissions } as Session }))

const find = (visits: Partial<Record<WindowId, number>>, dismissed: WindowId[] = [], deferred: WindowId[] = []) =>
  findPinSuggestion({ visits, dismissed }, ['product'], (window) => deferred.includes(window))?.window

test.each<[string, WindowId | undefined, Parameters<typeof find>]>([
  ['four visits are too few', undefined, [{ customers: 4 }]],
  ['the fifth counts', 'customers', [{ customers: 5 }]],
  ['the most visited wins, the first of equals', 'customers', [{ customers: 8, pos: 8 }]],
  ['put off or refused windows stay away', undefined, [{ customers: 9, pos: 9 }, ['pos'], ['customers']]],
  ['an action is on the home, or beyond the rights', undefined, [{ products: 9, expenses: 9 }]],
  ['a window without an action has nothing to pin', undefined, [{ orders: 9 }]],
])('%s', (_name, window, given) => {
  expect(find(...given)).toBe(window)
})
