/*
 * Serves the branch window: it reads branches with their figures, creates, edits and archives
 * them, compares them over a period and assigns staff. The figures are worked out from the
 * company's tables on each request, so most handlers change a record and then answer through
 * `show`. The detail view and archiving share one list of blockers, which lets the window explain
 * a refusal before it happens. The branch somebody works in is kept in the session, where null
 * stands for all branches. `assignStaff` is exported so that distribution sessions follow the same
 * staffing rules.
 */
import { z } from 'zod'
import type { Company } from '../company/company'
import { sum } from '../company/lists'
import { optionQuantity, quantityOf } from '../company/products'
import type { Branch, Order, User } from '../company/records'
import { isLive, totalOf } from '../company/sales'
import { branchesOf } from '../company/staff'
import { businessDate, timestamp } from '../company/time'
import { cashTransfers, isOpen } from '../finance/branchCash'
import type { Call } from '../http/call'
import { flag, id, optionalDate, requiredText, text } from '../http/input'
import { conflict, forbidden } from '../http/refusal'
import type { Group } from '../http/router'
import { openTransfers } from '../inventory/stockOperations'
import { expenseShares } from './expenseAllocation'

// Every user may open the window; `can_manage` and `can_report` tell it what to offer.
export const branches: Group = {
  ok: {
    'GET /api/v1/desktop/branches/meta': ['signed in', meta],
    'GET /api/v1/desktop/branches': ['signed in', list],
    'GET /api/v1/desktop/branches/{id}': ['signed in', detail],
    'POST /api/v1/desktop/branches': ['manage_branches', create],
    'POST /api/v1/desktop/branches/{id}/update': ['manage_branches', update],
    'POST /api/v1/desktop/branches/{id}/archive': ['manage_branches', archive],
    'POST /api/v1/desktop/branches/feature': ['manage_branches', setFeature],
    'POST /api/v1/desktop/branches/transfer-policy': ['manage_branches', setTransferPolicy],
    'GET /api/v1/desktop/branches/availability': ['signed in', availability],
    'GET /api/v1/desktop/branches/report': [['view_branch_reports', 'manage_branches'], report],
    'GET /api/v1/desktop/branches/people': [['manage_branch_staff', 'manage_branches'], people],
    'POST /api/v1/desktop/branches/people/{id}/assign': [['manage_branch_staff', 'manage_branches'], assign],
    'POST /api/v1/desktop/branches/people/{id}/unassign': [['manage_branch_staff', 'manage_branches'], unassign],
    'POST /api/v1/desktop/branches/switch': ['signed in', switchScope],
  },
}

const TYPES = [
  { id: 'sales', label: 'فرع بيع' },
  { id: 'warehouse', label: 'مخزن' },
  { id: 'showroom', label: 'معرض' },
  { id: 'office', label: 'مكتب إداري' },
]

/**
 * Archived branches stay in the table, because old orders, boxes and users still point at them.
 * Whatever offers or compares branches has to go through this filter.
 */
const activeBranches = (company: Company) => company.branches.rows.filter((branch) => branch.is_active)

/**
 * The count of active branches does not depend on `enabled`: switching the feature off hides
 * nothing here and changes no branch.
 */
const multiBranch = (company: Company) => ({
  enabled: company.settings.multiBranch,
  explicit: true,
  active_branches: activeBranches(company).length,
})

function meta(call: Call) {
  const { company, user } = call
  // Only the branches this user may work in. The scope offers a switch when there are at least two
  // of them, and `view_all` reflects a session whose branch is null.
  const open = branchesOf(company, user)
  return {
    multi_branch: multiBranch(company),
    primary_branch_id: company.branches.rows.find((branch) => branch.is_default)?.id ?? null,
    can_manage: call.can('manage_branches'),
    can_report: call.can('view_branch_reports'),
    types: TYPES,
    current_branch_id: call.branchId,
    transfer_policy: { approval_required: company.settings.transferApproval },
    scope: {
      can_switch: open.length > 1,
      view_all: call.branchId === null,
      shared: false,
      branches: open.map(({ id, name, code, is_default }) => ({ id, name, code, is_default })),
    },
  }
}

/**
 * The status must equal one of these three texts exactly. Both the open order count and the
 * archive blockers depend on it, so renaming a status elsewhere means changing it here too.
 */
const isUnderWay = (order: Order) => ['تم الطلب', 'معباة', 'جاري الشحن'].includes(order.status)

/**
 * Today's quantity at the product's buy price, whatever period a report asks for: 3 pieces bought
 * at 5,000 count as 15,000.
 */
const stockValue = (company: Company, branchId: number) =>
  sum(company.products.rows, (product) => quantityOf(product, branchId) * product.buy_price)

/** Goods that a branch has sent and nobody has received yet are still its own. */
const inTransitValue = (company: Company, branchId: number) =>
  sum(openTransfers(company), ({ from_branch_id, value }) => (from_branch_id === branchId ? value : 0))

/** Null for a user who may not know how much money a branch holds. */
function cashOf(call: Call, branchId: number) {
  // Null needs all three tests to fail. A user with neither permission still sees the cash of his
  // home branch, but not that of a branch he is only an extra in. Null means unknown and must not
  // be turned into 0, because the report's total relies on the difference.
  if (!call.can('view_financial') && !call.can('manage_branches') && call.user.branch_id !== branchId) return null
  const { books } = call.company
  // Boxes belong to a branch through `branch_id` alone; nothing is stored on the branch itself.
  const boxes = books.treasury.rows.filter((account) => account.branch_id === branchId)
  return sum(boxes, (account) => books.balance({ treasury: account.id }))
}

function show(call: Call, branch: Branch) {
  const { company } = call
  // Sales, order count and open orders all start from the live orders. The last activity is the
  // last row in table order, not the greatest date, so it counts on orders being appended as they
  // are made; it is empty for a branch without live orders.
  const orders = company.orders.rows.filter((order) => order.branch_id === branch.id && isLive(order))
  return {
    ...branch,
    branch_type_label: TYPES.find((type) => type.id === branch.branch_type)?.label ?? '',
    stats: {
      sales_total: sum(orders, totalOf),
      orders: orders.length,
      open_orders: orders.filter(isUnderWay).length,
      stock_value: stockValue(company, branch.id),
      in_transit_value: inTransitValue(company, branch.id),
      cash: cashOf(call, branch.id),
      last_activity: orders.at(-1)?.created_at ?? '',
    },
  }
}

function list(call: Call) {
  const { company, query } = call
  // The flag adds archived branches to the active ones; it does not show the archived ones alone.
  const rows = query.flag('archived') ? company.branches.rows : activeBranches(company)
  // The pending transfers are counted for the whole company, whichever rows are listed.
  const cash = cashTransfers(company).rows.filter(isOpen)
  return {
    rows: rows.map((branch) => show(call, branch)),
    multi_branch: multiBranch(company),
    pending_transfers: {
      stock: openTransfers(company).length,
      cash: cash.length,
      cash_amount: sum(cash, (transfer) => transfer.amount),
    },
  }
}

/** What keeps a branch from being archived. */
function blockersOf(company: Company, branch: Branch) {
  // Any order under way blocks, since it still has to be finished from this branch.
  const orders = company.orders.rows.filter((order) => order.branch_id === branch.id && isUnderWay(order))
  const boxes = company.books.treasury.rows.filter((account) => account.branch_id === branch.id)
  // Money on its way out and money on its way in both count. A transfer between two boxes of this
  // same branch is counted once, because one row is tested against all the boxes.
  const transfers = cashTransfers(company).rows.filter(
    (transfer) =>
      isOpen(transfer) && boxes.some(({ id }) => id === transfer.from_account_id || id === transfer.to_account_id),
  )
  // Goods are matched at either end as well, so a branch that is still waiting to receive
  // something cannot be archived.
  const goods = openTransfers(company).filter(
    ({ from_branch_id, to_branch_id }) => from_branch_id === branch.id || to_branch_id === branch.id,
  )
  // Each entry is either false or a message, and the filter keeps the messages. Their order
  // matters, because `archive` reports only the first. A box blocks on any balance other than
  // zero, so an overdrawn one does too.
  return [
    branch.is_default && 'لا تُؤرشف الفرع الأساسي.',
    stockValue(company, branch.id) > 0 && 'في الفرع مخزون؛ انقله أولاً.',
    orders.length > 0 && `في الفرع ${orders.length} طلب مفتوح.`,
    transfers.length + goods.length > 0 && `للفرع ${transfers.length + goods.length} تحويل معلّق.`,
    boxes.some(({ id }) => company.books.balance({ treasury: id }) !== 0) && 'في صندوق الفرع رصيد.',
  ].filter((blocker) => blocker !== false)
}

/**
 * Gives every blocker at once, while `archive` works them out again at the moment it runs, as
 * things may have changed in between.
 */
function detail(call: Call) {
  const branch = call.company.branches.get(call.id())
  return { branch: show(call, branch), blockers: blockersOf(call.company, branch) }
}

/**
 * The code is put in upper case while it is read, so `br1` and `BR1` are the same code by the time
 * they are compared. The types come from `TYPES`, so a new kind of branch is added there only.
 */
const fields = z.object({
  code: requiredText('اكتب كود الفرع.').transform((code) => code.toUpperCase()),
  name: requiredText('اكتب اسم الفرع.'),
  branch_type: z.enum(TYPES.map((type) => type.id)),
  governorate: text,
  city: text,
  address: text,
  phone: text,
  email: text,
  manager_name: text,
  opened_on: optionalDate,
})

function expectFreeCode(company: Company, code: string, own?: Branch) {
  // Archived branches keep their codes, since all rows are searched. An update passes its own
  // branch, which is left out by identity, so that saving it with the same code is not refused.
  if (company.branches.rows.some((branch) => branch !== own && branch.code === code))
    throw conflict('كود الفرع مستخدم لفرع آخر.')
}

/**
 * Drops one leading word for the kind of branch, and only when a space follows it: "مخزن بغداد"
 * becomes "بغداد". Other names stay as they are.
 */
const shortName = (name: string) => name.replace(/^(فرع|مخزن|معرض|مكتب) /, '')

/**
 * A new branch starts active and never as the primary one; only `update` can make it that.
 */
function create(call: Call) {
  const { company } = call
  const sent = call.read(fields)
  expectFreeCode(company, sent.code)
  const branch = company.branches.add({
    ...sent,
    short_name: shortName(sent.name),
    is_active: true,
    is_default: false,
    created_at: timestamp(company.now()),
    archived_at: '',
    archive_reason: '',
  })
  // The branch must be added first, because the box needs its id. That id is how `cashOf` and
  // `blockersOf` find the box later. `as const` keeps the type as the literal `cash` instead of
  // any string.
  const box = { name: `صندوق ${branch.short_name}`, type: 'cash', branch_id: branch.id, is_default: false } as const
  company.books.addTreasury(box)
  return { branch: show(call, branch) }
}

function update(call: Call) {
  const { company } = call
  const branch = company.branches.get(call.id())
  // `is_default` is taken out of the sent fields so that the assignment below cannot write it.
  // Written there, a plain save without the flag would leave the company with no primary branch.
  const { is_default, ...sent } = call.read(fields.extend({ is_default: flag }))
  expectFreeCode(company, sent.code, branch)
  // Comes before the assignment, so a refused request leaves the branch as it was.
  if (is_default && !branch.is_active) throw conflict('الفرع مؤرشف.')
  Object.assign(branch, sent, { short_name: shortName(sent.name) })
  // One pass sets the chosen branch and clears all others, which keeps a single primary branch.
  // The flag can only move the role to another branch; sending it as false changes nothing.
  if (is_default) for (const other of company.branches.rows) other.is_default = other === branch
  return { branch: show(call, branch) }
}

function archive(call: Call) {
  const { company } = call
  const branch = company.branches.get(call.id())
  const { restore } = call.read(z.object({ restore: flag }))
  // One route both archives and restores. Restoring skips the blockers, which only speak against
  // closing a branch.
  const [blocker] = restore ? [] : blockersOf(company, branch)
  if (blocker) throw conflict(blocker)
  branch.is_active = restore
  branch.archived_at = restore ? '' : timestamp(company.now())
  branch.archive_reason = ''
  return { branch: show(call, branch) }
}

/**
 * Changes the setting only; branches, stock and staff stay as they are.
 */
function setFeature(call: Call) {
  call.company.settings.multiBranch = call.read(z.object({ enabled: flag })).enabled
  return { multi_branch: multiBranch(call.company) }
}

function setTransferPolicy(call: Call) {
  const { approval_required } = call.read(z.object({ approval_required: flag }))
  call.company.settings.transferApproval = approval_required
  return { transfer_policy: { approval_required } }
}

function availability({ company, query, branchId }: Call) {
  const product = company.products.get(query.number('product_id'), 'المنتج غير موجود.')
  // Sums the quantity over all the product's options for each active branch, so the total leaves
  // archived branches out. When the session covers all branches, `branchId` is null and no row is
  // marked as current.
  const rows = activeBranches(company).map(({ id, name, code }) => ({
    id,
    name,
    code,
    quantity: sum(product.options, (option) => optionQuantity(option, id)),
    is_current: id === branchId,
  }))
  return { rows, total: sum(rows, (row) => row.quantity) }
}

function report(call: Call) {
  const { company, query } = call
  // Either end may be empty, which leaves the period open on that side. Dates are compared as
  // text, and that gives the order of time only while they are written year first.
  const [from, to] = [query.text('from'), query.text('to')]
  const shares = expenseShares(company, from, to)
  const orders = company.orders.rows.filter(({ created_at }) => {
    const date = businessDate(created_at)
    return (!from || date >= from) && (!to || date <= to)
  })
  const rows = activeBranches(company).map((branch) => {
    const own = orders.filter((order) => order.branch_id === branch.id)
    // Live and returned orders are counted directly, and canceled ones are what remains: of 10
    // orders with 7 live and 2 returned, 1 is canceled. This holds only as long as `isLive`
    // rejects a returned order; otherwise it would be subtracted twice.
    const live = own.filter(isLive)
    const returned = own.filter((order) => order.status === 'راجع')
    // The average is rounded to whole money: 100,000 over 7 orders gives 14,286. A branch without
    // live orders gets 0 instead of a division by zero.
    const sales = sum(live, totalOf)
    return {
      branch_id: branch.id,
      branch: branch.name,
      code: branch.code,
      sales,
      orders: live.length,
      average_invoice: live.length ? Math.round(sales / live.length) : 0,
      canceled: own.length - live.length - returned.length,
      returned: returned.length,
      returns_value: sum(returned, totalOf),
      expenses: shares.branches.get(branch.id) ?? 0,
      stock_value: stockValue(company, branch.id),
      in_transit_value: inTransitValue(company, branch.id),
      cash: cashOf(call, branch.id),
    }
  })
  // Takes away the columns that must not be added up: ids, texts, the average, and cash, which may
  // be null. Every column left over is summed below, so a new field in the rows that is not a
  // plain amount or count has to be named here. Without any active branch there are no columns to
  // sum.
  const { branch_id, branch, code, average_invoice, cash, ...columns } = rows[0] ?? {}
  const totals = Object.fromEntries(
    Object.keys(columns).map((column) => [column, sum(rows, (row) => row[column as keyof typeof columns])]),
  )
  // One hidden balance hides the total too, since a partial sum would look like the company's
  // cash.
  const isCashKnown = rows.every((row) => row.cash !== null)
  return {
    from,
    to,
    branches: rows,
    totals: { ...totals, cash: isCashKnown ? sum(rows, (row) => row.cash ?? 0) : null },
    central_expenses: shares.central,
    unassigned_expenses: shares.unassigned,
    notes: ['المخزون والنقد أرصدة حالية، وبقية الأرقام للفترة المختارة.'],
  }
}

function people({ company }: Call) {
  // Looks in all branches, archived ones included, because a user may still be attached to one.
  const nameOf = (id: number) => company.branches.get(id).name
  return {
    rows: company.users.rows
      .filter((user) => user.active)
      .map(({ id, name, role, branch_id, extra_branch_ids }) => ({
        id,
        name,
        role,
        home_branch_id: branch_id,
        home_branch: nameOf(branch_id),
        extras: extra_branch_ids.map((branch_id) => ({ branch_id, name: nameOf(branch_id) })),
      })),
  }
}

/** Lets somebody also work in a branch, or moves him there. What he did before stays with its branches. */
export function assignStaff(company: Company, user: User, branchId: number, mode: 'extra' | 'move') {
  // Both refusals come before any change, so a failed assignment leaves the user untouched.
  if (!company.branches.get(branchId, 'الفرع غير موجود.').is_active) throw conflict('الفرع مؤرشف.')
  if (user.branch_id === branchId) throw conflict('الموظف يعمل في هذا الفرع أساساً.')
  // The branch is first taken out of the extras in both modes. Adding it twice therefore leaves it
  // there once, and moving never leaves the new home among the extras: home 1 with extras 2 and 3,
  // moved to 2, becomes home 2 with extra 3. The old home is not kept as an extra.
  const others = user.extra_branch_ids.filter((id) => id !== branchId)
  user.extra_branch_ids = mode === 'extra' ? [...others, branchId] : others
  if (mode === 'move') user.branch_id = branchId
}

function assign(call: Call) {
  const { branch_id, mode } = call.read(z.object({ branch_id: id, mode: z.enum(['extra', 'move']) }))
  assignStaff(call.company, call.company.users.get(call.id()), branch_id, mode)
  return people(call)
}

function unassign(call: Call) {
  const user = call.company.users.get(call.id())
  const { branch_id } = call.read(z.object({ branch_id: id }))
  // Only extra branches can be taken away. The home branch is not in this list, so it is refused
  // here and changes only by a move.
  if (!user.extra_branch_ids.includes(branch_id)) throw conflict('الموظف غير معيّن إضافياً في هذا الفرع.')
  user.extra_branch_ids = user.extra_branch_ids.filter((id) => id !== branch_id)
  return people(call)
}

function switchScope(call: Call) {
  const { view_all, branch_id } = call.read(z.object({ view_all: flag, branch_id: id.optional() }))
  const open = branchesOf(call.company, call.user)
  if (view_all && !call.can('view_all_branches')) throw forbidden('ليست لديك صلاحية العمل في كل الفروع.')
  // A request without a branch id matches no open branch, so it is refused too.
  if (!view_all && !open.some((branch) => branch.id === branch_id)) throw forbidden('الفرع خارج نطاق عملك.')
  // After the checks above a missing id is possible only together with `view_all`; the last `??
  // null` just satisfies the type.
  call.session.branchId = view_all ? null : (branch_id ?? null)
  return {}
}
