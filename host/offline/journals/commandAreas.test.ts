import { expect, test } from 'vitest'
import type { JsonValue } from '../../../shared/ipc'
import { commandAreas, readCommand } from './commandAreas'

const targetOf = (area: keyof typeof commandAreas, path: string, body: Record<string, JsonValue>) => {
  const key = '0b5c1f2e-3d4a-4b6c-8d7e-9f0a1b2c3d4e'
  const request = {
    method: 'POST' as const,
    path: `/api/v1/desktop/${path}`,
    body: { ...body, idempotency_key: key, operation_id: key },
  }
  return readCommand(commandAreas[area], request)?.target ?? null
}

const move = { from_location: 'branch:1', to_location: 'branch:2' }
test.each<[string, keyof typeof commandAreas, [string, object], [string, object], boolean]>([
  [
    'two schedules of one plan',
    'customers',
    ['customers/5/plans/3/schedule', {}],
    ['customers/5/plans/3/repartition', {}],
    true,
  ],
  ['debts of two customers', 'customers', ['customers/5/debts', {}], ['customers/6/debts', {}], false],
  [
    'changes of two files',
    'customers',
    ['customers/commands', { operation: 'update', id: 1 }],
    ['customers/commands', { operation: 'update', id: 2 }],
    false,
  ],
  [
    'two steps of one transfer',
    'stock',
    ['stock-operations/branch/transfers/4/receive_partial', {}],
    ['stock-operations/branch/transfers/4/resolve', {}],
    true,
  ],
  [
    'two transfers between the same places',
    'stock',
    ['stock-operations/branch/transfers', { ...move, reason: 'أ' }],
    ['stock-operations/branch/transfers', { ...move, reason: 'ب' }],
    true,
  ],
  [
    'transfers there and back',
    'stock',
    ['stock-operations/branch/transfers', move],
    ['stock-operations/branch/transfers', { from_location: 'branch:2', to_location: 'branch:1' }],
    false,
  ],
  [
    'write-offs of two colours',
    'stock',
    ['stock-operations/branch/writeoffs', { location_key: 'branch:1', product_id: 3, variant_name: 'أحمر' }],
    ['stock-operations/branch/writeoffs', { location_key: 'branch:1', product_id: 3, variant_name: 'أزرق' }],
    false,
  ],
])('%s', (_, area, one, other, shareTarget) => {
  const [first, second] = [one, other].map(([path, body]) => targetOf(area, path, body as Record<string, JsonValue>))
  expect(first).not.toBeNull()
  expect(first === second).toBe(shareTarget)
})

test.each<[keyof typeof commandAreas, string, Record<string, JsonValue>]>([
  ['customers', 'customers/commands', { operation: 'delete' }],
  ['customers', 'customers/commands', { operation: 'update', id: 0 }],
  ['customers', 'customers/05/debts', {}],
  ['stock', 'stock-operations/branch/transfers/4/erase', {}],
  ['stock', 'stock-operations/storage/transfers/4/resolve', {}],
])('%s: %s with %j is no command', (area, path, body) => expect(targetOf(area, path, body)).toBeNull())
