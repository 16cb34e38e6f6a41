import { expect, test } from 'vitest'
import type { InventoryMovement } from '../../../api/kestav/inventoryActivity'
import { WindowStore } from '../../../state/windows'
import { PurchaseTargetStore } from '../../purchases/purchaseTargetStore'
import { OpenInvoiceStore } from '../../sales/orders/openInvoiceStore'
import { movementKindLabel, openMovementSource } from './movementSource'

test.each([
  { operation_label: 'بيع نقدي', source_type: 'invoice', record_kind: 'movement', label: 'بيع نقدي' },
  { source_type: 'trade_in', record_kind: 'movement', label: 'استبدال' },
  { source_type: 'constructor', record_kind: 'movement', label: 'حركة مخزون' },
  { source_type: null, record_kind: 'capture', label: 'تغيير ملتقط' },
] as const)('a movement is called $label', ({ label, ...movement }) => {
  expect(movementKindLabel(movement)).toBe(label)
})

const source = { can_open_source: true, source_id: 7, document_kind: null, document_id: null }

test.each([
  { name: 'a sale', movement: { source_type: 'invoice' }, leads: 'orders 7' },
  {
    name: 'a purchase',
    movement: { source_type: 'x', document_kind: 'purchase', document_id: 9 },
    leads: 'purchases 9',
  },
  { name: 'a count', movement: { source_type: 'inventory_count' }, leads: 'audit 7' },
  { name: 'a transfer', movement: { source_type: 'stock_transfer' }, leads: 'transfers 7' },
  { name: 'a write-off', movement: { source_type: 'inventory_writeoff' }, leads: 'writeoffs 7' },
  { name: 'a direct change', movement: { source_type: 'direct_stock_change' }, leads: undefined },
  { name: 'a forbidden one', movement: { source_type: 'invoice', can_open_source: false }, leads: undefined },
  { name: 'one without a number', movement: { source_type: 'invoice', source_id: 0 }, leads: undefined },
])('the document of $name opens where it belongs', ({ movement, leads }) => {
  const led: string[] = []
  openMovementSource({ ...source, ...movement } as InventoryMovement, {
    onAudit: (id) => led.push(`audit ${id}`),
    onStockDocument: (document, id) => led.push(`${document} ${id}`),
  })
  const { active } = WindowStore.getState()
  if (active === 'orders') led.push(`orders ${OpenInvoiceStore.getState().invoiceId}`)
  if (active === 'purchases') led.push(`purchases ${PurchaseTargetStore.getState().target?.id}`)
  WindowStore.getState().close()
  expect(led.join()).toBe(leads ?? '')
})
