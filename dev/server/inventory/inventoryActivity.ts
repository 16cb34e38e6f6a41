/*
 * Shows the company's stock movements to people who manage inventory, as pages of records, as a
 * CSV export and as a printed page. The three handlers read the same query through `filtered`, so
 * a search draws on the same movements in each form. `record` turns a movement into the shape that
 * the client gets, and `rows` takes its texts from there too, so labels and names agree between
 * screen and paper. The code only reads company data and keeps no state of its own.
 */
import { itemsPage } from '../company/lists'
import type { StockMovement } from '../company/records'
import { businessDate } from '../company/time'
import type { Call } from '../http/call'
import type { Group } from '../http/router'
import { csv } from '../output/csv'
import { printPage } from '../output/printPage'
import type { Value } from '../output/readable'
import { costOf, findProducts, MOVEMENT_LABELS } from '../products/products'

const PATH = '/api/v1/desktop/inventory-activity'

export const inventoryActivity: Group = {
  data: {
    [`GET ${PATH}`]: ['can_manage_inventory', list],
    [`GET ${PATH}/export`]: ['can_manage_inventory', exportTable],
  },
  raw: { [`GET ${PATH}/print`]: ['can_manage_inventory', print] },
}

/** Newest first. */
function filtered(call: Call): StockMovement[] {
  const { company, query } = call
  const typed = query.text('q')
  // Both the caller's own branch and the asked `branch_id` must fit: a caller bound to branch 2
  // who asks for branch 3 gets nothing.
  const own = call.branchId
  const branchId = query.number('branch_id')
  const productId = query.number('product_id')
  const direction = query.text('direction')
  const from = query.text('from')
  const to = query.text('to')
  // Products that match the typed text are looked up once, before the loop. A movement also fits
  // when its description contains the text.
  const named = typed ? new Set(findProducts(company.products.rows, typed).map((product) => product.id)) : null
  // `filter` makes a new array, so `reverse` leaves the stored order alone. Any direction other
  // than `in` selects the movements out, and both end dates are included.
  return company.stockMovements
    .filter(
      (movement) =>
        (own === null || movement.branch_id === own) &&
        (!branchId || movement.branch_id === branchId) &&
        (!productId || movement.product_id === productId) &&
        (!direction || movement.change > 0 === (direction === 'in')) &&
        (!named || named.has(movement.product_id) || movement.description.includes(typed)) &&
        (!from || businessDate(movement.at) >= from) &&
        (!to || businessDate(movement.at) <= to),
    )
    .reverse()
}

const DOCUMENT_KINDS = ['invoice', 'purchase', 'inventory_count', 'stock_transfer']

function sourceOf({ document, type }: StockMovement) {
  // Without a document only a manual adjustment has a source type, and its id stays null.
  if (!document) return { source_type: type === 'adjustment' ? 'direct_stock_change' : null, source_id: null }
  return { source_type: document.kind === 'writeoff' ? 'inventory_writeoff' : document.kind, source_id: document.id }
}

function record(call: Call, movement: StockMovement) {
  const { company } = call
  // The balance before is worked back from the one after: a change of -3 that leaves 7 gives
  // before 10, quantity 3, direction `out`. The total cost keeps the sign of the change.
  const { document, change, balance_after } = movement
  const product = company.products.get(movement.product_id)
  const cost = costOf(
    product,
    product.options.find((option) => option.name === movement.option),
  )
  // A write-off can be opened, yet it has no `document_kind` or `document_id` here; the client
  // finds it through the source fields.
  const kind = document && DOCUMENT_KINDS.includes(document.kind) ? document.kind : null
  return {
    id: movement.id,
    record_kind: 'movement',
    product_id: product.id,
    product_name: product.name,
    sku: product.sku,
    branch_id: movement.branch_id,
    branch_name: company.branches.get(movement.branch_id).name,
    created_at: movement.at,
    operation: movement.type,
    operation_label: MOVEMENT_LABELS[movement.type] ?? movement.type,
    direction: change > 0 ? 'in' : 'out',
    quantity: Math.abs(change),
    variant: movement.option,
    before: balance_after - change,
    after: balance_after,
    balance_basis: movement.option ? 'option' : 'product',
    actor_name: company.userName(movement.user_id) || null,
    reason: movement.description,
    ...sourceOf(movement),
    can_open_source: kind !== null || document?.kind === 'writeoff',
    document_kind: kind,
    document_id: kind && document ? document.id : null,
    reversal: movement.type === 'return',
    ...(call.can('view_financial') && { unit_cost: cost, total_cost: change * cost }),
  }
}

function list(call: Call) {
  const { company, query } = call
  // The choice of branches leaves out closed ones and those that the caller may not see.
  const branches = company.branches.rows.filter((branch) => branch.is_active && call.sees(branch.id))
  return {
    available: true,
    ...itemsPage(query, filtered(call), { show: (movement) => record(call, movement) }),
    branches: branches.map(({ id, name }) => ({ id, name })),
    can_view_cost: call.can('view_financial'),
    notice: '',
  }
}

/**
 * The order must match the array that `rows` builds, column by column.
 */
const COLUMNS = ['الوقت', 'المنتج', 'الخيار', 'الفرع', 'الحركة', 'الكمية', 'الرصيد بعدها', 'الموظف', 'السبب']

/** The newest rows as texts, for the export and the print page. */
const rows = (call: Call, most: number): Value[][] =>
  filtered(call)
    .slice(0, most)
    .map((movement) => {
      const { created_at, product_name, variant, branch_name, operation_label, after, actor_name, reason } = record(
        call,
        movement,
      )
      // The signed change stands here instead of the record's `quantity`, because the table has no
      // column for the direction.
      return [
        created_at,
        product_name,
        variant,
        branch_name,
        operation_label,
        movement.change,
        after,
        actor_name ?? '',
        reason,
      ]
    })

function exportTable(call: Call) {
  return {
    content: csv(call.company, [COLUMNS, ...rows(call, Number.POSITIVE_INFINITY)]),
    filename: `inventory-activity-${businessDate(call.company.now())}.csv`,
  }
}

/**
 * Paper stops at the newest 10,000 movements, while the export has no limit.
 */
function print(call: Call) {
  return printPage(call.company, {
    title: 'سجل حركة المخزون',
    facts: [
      ['من', call.query.text('from')],
      ['إلى', call.query.text('to')],
      ['بحث', call.query.text('q')],
    ],
    table: { columns: COLUMNS, rows: rows(call, 10_000) },
  })
}
