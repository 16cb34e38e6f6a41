/*
 * Supplies the start page with the day's sales, the open debts, the number of open settlement
 * manifests and a paged activity log. The figures are worked out from the company's records at
 * each call. The log is derived from the entries in the books: the type of an entry's source picks
 * a row of KINDS, which gives the title, the window to open, the permission needed and the way to
 * find the person behind it. The log route is open to whoever is signed in, so activity() checks
 * rights entry by entry.
 */
import { addDays } from '../../../shared/baghdadTime'
import type { Permission } from '../../../shared/session'
import type { Source } from '../company/books'
import type { Company } from '../company/company'
import type { Order } from '../company/records'
import { businessDate, timestamp } from '../company/time'
import { debtStats, debtsOf } from '../customers/customers'
import type { Call } from '../http/call'
import type { Group } from '../http/router'
import { salesFigures } from '../reports/sales'
import { isExecuted, visibleManifests } from '../shipping/manifests'

const BASE = '/api/v1/desktop/workspace'

/** The figures and the log of the start page. */
export const workspace: Group = {
  ok: {
    [`GET ${BASE}/sales`]: ['view_reports', sales],
    [`GET ${BASE}/receivables`]: ['manage_customers', receivables],
    [`GET ${BASE}/shipping`]: ['can_see_shipping', shipping],
    [`GET ${BASE}/activity`]: ['signed in', activity],
  },
}

function sales({ company, branchId }: Call) {
  const date = businessDate(company.now())
  // A range of a single day. Today's and yesterday's figures go through the same function with the
  // same branch, so they can be compared.
  const on = (day: string) => salesFigures(company, { from: day, to: day, branchId, employeeId: null })
  const { net: value, change_pct: change } = on(date)
  return { value, previous: on(addDays(date, -1)).net, change, date, captured_at: timestamp(company.now()) }
}

function receivables({ company }: Call) {
  const { debt: value, overdue, debtors } = debtStats(company, debtsOf(company))
  return { value, overdue, debtors, captured_at: timestamp(company.now()) }
}

function shipping(call: Call) {
  const open = visibleManifests(call).filter(
    (manifest) => manifest.kind === 'settlement' && !isExecuted(call.company, manifest),
  )
  return { open_manifests: open.length }
}

/**
 * Without a record function the entry points at its source's id and names no user. A record
 * function that returns no id leaves the target without one, so only the window is given.
 */
interface Kind {
  title: string
  window: string
  tab?: string
  needs: Permission
  /** What the entry is about, when it is not the record that it was booked for. */
  record?: (company: Company, id: number, at: string) => { id?: number; userId?: number | null }
}

/** An order's own entry is its seller's; whoever took a payment or took the order back may be somebody else. */
const order = (doings: (order: Order) => { at: string; user_id: number | null }[]) => {
  // Finds the payment or history item by its time, which must equal the entry's exactly. If none
  // matches, the order's own user is named; an invoice passes an empty list and so takes this path
  // each time. A matching item without a user gives null and does not fall back to the seller.
  return (company: Company, id: number, at: string) => {
    const found = company.orders.find(id)
    const doing = found && doings(found).find((doing) => doing.at === at)
    return { id, userId: (doing ?? found)?.user_id ?? null }
  }
}

/** The log tells of what was booked; other entries only follow from these. */
const KINDS: Record<string, Kind> = {
  invoice: { title: 'طلب جديد', window: 'orders', needs: 'can_see_orders', record: order(() => []) },
  invoice_payment: {
    title: 'تسديد طلب',
    window: 'orders',
    needs: 'can_see_orders',
    record: order(({ payments }) => payments),
  },
  invoice_reversal: {
    title: 'إرجاع أو إلغاء طلب',
    window: 'orders',
    needs: 'can_see_orders',
    record: order(({ history }) => history),
  },
  purchase: { title: 'فاتورة شراء', window: 'purchases', needs: 'can_manage_inventory' },
  supplier_payment: {
    title: 'دفعة لمورد',
    window: 'suppliers',
    needs: 'can_manage_suppliers',
    // The entry is booked for the payment, but the suppliers window needs the supplier, so the id
    // is exchanged.
    record: (company, id) => ({ id: company.supplierPayments.find(id)?.supplier_id }),
  },
  expense: { title: 'مصروف', window: 'expenses', needs: 'view_expenses' },
  voucher: { title: 'سند مالي', window: 'finance', needs: 'finance.view' },
  shipping_settlement: {
    title: 'تسوية شحن',
    window: 'shipping',
    tab: 'executed-manifests',
    needs: 'can_see_shipping',
  },
  payroll_payment: { title: 'صرف راتب', window: 'employees', needs: 'hr.payroll.view', record: () => ({}) },
}

const PAGE_SIZE = 30

function activity(call: Call) {
  const { company, query } = call
  const isDeleted = ({ type, id }: Source) => type === 'expense' && !company.expenses.find(id)
  // Sources are compared as objects, not by content, so only neighbouring entries that share one
  // source object collapse into the first of them. The filter makes a new array, so sorting it
  // newest first leaves the books in their order. Entries of the same time are ordered by the
  // higher id.
  const { entries } = company.books
  // One record may be booked in several entries at once; and the seed books each kind of record by itself.
  const log = entries
    .filter(({ source }, index) => source && entries[index - 1]?.source !== source)
    .sort((a, b) => b.at.localeCompare(a.at) || b.id - a.id)
  const before = query.number('before')
  const rows = []
  // The client passes the id of the last row it has, and reading goes on behind it: found at index
  // 29, it starts at 30. An id that is not in the log gives -1 + 1 = 0, the newest entry.
  for (const entry of log.slice(before ? log.findIndex(({ id }) => id === before) + 1 : 0)) {
    // One more than the page holds tells whether there are older ones.
    if (rows.length > PAGE_SIZE) break
    const { source } = entry
    const kind = source ? KINDS[source.type] : undefined
    // Entries skipped here do not count towards the page, so a user with few rights still gets
    // full pages as long as older visible entries exist.
    if (!source || !kind || !call.can(kind.needs) || !call.sees(entry.branch_id)) continue
    const { id: entityId, userId = null } = kind.record?.(company, source.id, entry.at) ?? { id: source.id }
    rows.push({
      id: entry.id,
      title: kind.title,
      actor: company.userName(userId),
      at: entry.at,
      target: { window: kind.window, tab: kind.tab, ...(entityId && { entityId }) },
      deleted: isDeleted(source),
    })
  }
  // With 31 rows collected, 30 are returned and has_more is true; with exactly 30 it is false.
  return { rows: rows.slice(0, PAGE_SIZE), has_more: rows.length > PAGE_SIZE }
}
