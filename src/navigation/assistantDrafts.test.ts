import { expect, test } from 'vitest'
import { validateDraft } from './assistantDrafts'

const item = { product_id: 1, quantity: 0.5 }

test.each([
  { name: 'a trimmed name', kind: 'product', fields: { name: `   ${'x'.repeat(150)}   ` } },
  { name: 'a purchase price on a purchase', kind: 'purchase', fields: { items: [{ ...item, unitCost: 0 }] } },
])('accepted: $name', ({ kind, fields }) => expect(() => validateDraft(kind, fields)).not.toThrow())

test.each([
  { name: 'a kind of its own', kind: 'constructor', fields: {} },
  { name: 'a field too many', kind: 'customer', fields: { name: 'زينب', balance: 0 } },
  { name: 'a purchase price on a sale', kind: 'sale', fields: { items: [{ ...item, unitCost: 5 }] } },
  { name: 'no quantity', kind: 'sale', fields: { items: [{ ...item, quantity: 0 }] } },
  { name: 'a transfer of nothing', kind: 'transfer', fields: { items: [] } },
  { name: 'a return of no order', kind: 'return', fields: {} },
])('refused: $name', ({ kind, fields }) => expect(() => validateDraft(kind, fields)).toThrow())
