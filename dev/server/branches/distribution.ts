/*
 * Keeps distribution sessions, which are lists of stock, cash and staff items that are drafted
 * together, approved and then executed one after another. `act` takes a session through its
 * states, and `STARTS` says which step is open from where. `check` holds the conditions of an
 * item; `detail` uses it for the preview and `run` repeats it just before the item moves anything.
 * A refusal is stored as a message on its item, so the others still run and the session can be
 * executed again for what is left.
 */
import { z } from 'zod'
import { type Company, partOf } from '../company/company'
import { sum } from '../company/lists'
import { moveStock, optionOf, optionQuantity } from '../company/products'
import { Table } from '../company/tables'
import { timestamp } from '../company/time'
import { moveCash } from '../finance/branchCash'
import type { Call } from '../http/call'
import { id, number, requiredText } from '../http/input'
import { conflict, invalid, Refusal } from '../http/refusal'
import type { Group } from '../http/router'
import { assignStaff } from './branches'

const BASE = '/api/v1/desktop/branches/distribution'

/** Sessions that move stock, money and staff between the branches in one go. */
export const distribution: Group = {
  ok: {
    [`GET ${BASE}`]: [['run_branch_distribution', 'manage_branches'], list],
    [`POST ${BASE}`]: [['run_branch_distribution', 'manage_branches'], create],
    [`GET ${BASE}/{id}`]: [['run_branch_distribution', 'manage_branches'], detail],
    [`POST ${BASE}/{id}/{action:approve|execute|cancel}`]: [['run_branch_distribution', 'manage_branches'], act],
  },
}

/**
 * Only the shape is tested here. Whether a quantity or amount is whole and positive is left to
 * `check`, so a draft can be saved with such an item and its preview then shows it as blocked.
 */
const itemFields = z.discriminatedUnion('type', [
  z.object({
    type: z.literal('stock'),
    product_id: id,
    variant_color: z.string().nullish(),
    quantity: number,
    from_branch_id: id,
    to_branch_id: id,
  }),
  z.object({ type: z.literal('cash'), from_account_id: id, to_account_id: id, amount: number }),
  z.object({ type: z.literal('staff'), employee_id: id, branch_id: id, mode: z.enum(['extra', 'move']) }),
])
/**
 * An item waits until its first run. A failed one may be tried again, while a done one is final.
 */
type Item = z.infer<typeof itemFields> & {
  state: 'waiting' | 'done' | 'failed'
  error: string | null
  ref: string | null
}

interface Session {
  id: number
  title: string
  status: 'draft' | 'ready' | 'completed' | 'failed' | 'cancelled'
  created_at: string
  finished_at: string
  backup_path: string
  items: Item[]
}
const sessionsOf = partOf(() => new Table<Session>())

/**
 * Session 12 becomes DS-0012; an id above 9999 keeps all its digits.
 */
const numberOf = (session: Session) => `DS-${String(session.id).padStart(4, '0')}`

/**
 * The counts are taken from the items each time, so they cannot drift from the item states.
 */
const show = (session: Session) => ({
  ...session,
  number: numberOf(session),
  done: session.items.filter((item) => item.state === 'done').length,
  failed: session.items.filter((item) => item.state === 'failed').length,
  total: session.items.length,
})

function list({ company }: Call) {
  const branches = company.branches.rows.filter((branch) => branch.is_active)
  // Both reasons may apply at once, and all that apply are returned.
  const reasons = [
    !company.settings.multiBranch && 'فعّل تعدد الفروع أولاً.',
    branches.length < 2 && 'يلزم فرعان نشطان على الأقل.',
  ].filter((reason) => reason !== false)
  return {
    eligibility: { eligible: reasons.length === 0, reasons },
    rows: sessionsOf(company).rows.toReversed().map(show),
  }
}

function create(call: Call) {
  const { title, items } = call.read(
    z.object({
      title: requiredText('اكتب عنوان الجلسة.'),
      items: z.array(itemFields).min(1, 'اختر عنصراً واحداً على الأقل.'),
    }),
  )
  // Nothing is moved or reserved yet. Stock and money may still change before the session runs,
  // which is why later steps check again.
  const session = sessionsOf(call.company).add({
    title,
    status: 'draft',
    created_at: timestamp(call.company.now()),
    finished_at: '',
    backup_path: '',
    items: items.map((item) => ({ ...item, state: 'waiting', error: null, ref: null })),
  })
  return { session: show(session) }
}

/** Refuses an item that cannot run as things are now. */
function check(company: Company, item: Item) {
  if (item.type === 'stock') {
    const { from_branch_id, to_branch_id, quantity } = item
    if (!Number.isInteger(quantity) || quantity <= 0) throw invalid('الكمية غير صحيحة.')
    if (from_branch_id === to_branch_id) throw invalid('الفرع المصدر هو المستلم نفسه.')
    // The result is not needed; the lookup is there to refuse an unknown receiving branch before
    // any stock leaves the sender.
    company.branches.get(to_branch_id)
    const option = optionOf(company.products.get(item.product_id, 'المنتج غير موجود.'), item.variant_color)
    // Taking exactly what is there is allowed: 5 of 5 passes, 6 of 5 does not.
    if (optionQuantity(option, from_branch_id) < quantity) throw conflict('الكمية المتوفرة لا تكفي.')
  } else if (item.type === 'cash') {
    if (!Number.isInteger(item.amount) || item.amount <= 0) throw invalid('المبلغ غير صحيح.')
    if (item.from_account_id === item.to_account_id) throw invalid('الصندوق المصدر هو المستلم نفسه.')
    // Looks up the receiving account only for its refusal, as with the branch above.
    company.books.account({ treasury: item.to_account_id })
    company.books.expectFunds(item.from_account_id, item.amount)
  } else {
    const user = company.users.get(item.employee_id, 'الموظف غير موجود.')
    if (user.branch_id === item.branch_id) throw conflict('الموظف يعمل في هذا الفرع أساساً.')
  }
}

/** Runs what an attempt refuses into its message; undefined when nothing was refused. */
function refusalOf(attempt: () => void) {
  try {
    attempt()
    return undefined
  } catch (error) {
    // Only refusals become messages. Any other error is a fault in the program and must not be
    // recorded as a blocked item.
    if (error instanceof Refusal) return error.message
    throw error
  }
}

function run({ company, user }: Call, session: Session, item: Item) {
  // Each item is checked against the stock and money that earlier items left behind. Two items
  // that each take 6 of the same 10 pieces both look ready in the preview, but the second is
  // refused here with 4 left.
  check(company, item)
  if (item.type === 'staff') assignStaff(company, company.users.get(item.employee_id), item.branch_id, item.mode)
  else if (item.type === 'cash') moveCash(company, item, { type: 'distribution', id: session.id })
  else {
    // What both stock movements have in common, so that the two sides carry the same description
    // and point to the same session.
    const move = {
      product: company.products.get(item.product_id),
      option: item.variant_color,
      type: 'transfer',
      description: `توزيع ${numberOf(session)}`,
      user_id: user.id,
      document: { kind: 'distribution', id: session.id },
    }
    // Out of one branch and into the other by the same quantity, so the company's total stays the
    // same.
    moveStock(company, { ...move, branch_id: item.from_branch_id, change: -item.quantity })
    moveStock(company, { ...move, branch_id: item.to_branch_id, change: item.quantity })
  }
}

function detail(call: Call) {
  const { company } = call
  const session = sessionsOf(company).get(call.id(), 'الجلسة غير موجودة.')
  const items = session.items.map((item, index) => {
    // Done items are not checked again: their goods or money have already left the source, so the
    // check could refuse them for their own effect. They count as ready.
    const reason = item.state === 'done' ? undefined : refusalOf(() => check(company, item))
    return { ...item, index, verdict: reason ? 'blocked' : 'ready', reason: reason ?? '' }
  })
  const blocked = items.filter((item) => item.verdict === 'blocked').length
  // The summary covers all items, done ones included. A product that can no longer be found adds
  // its units but no value, so the session can still be shown.
  const stock = session.items.filter((item) => item.type === 'stock')
  return {
    session: show(session),
    preview: {
      items,
      summary: {
        stock_units: sum(stock, (item) => item.quantity),
        stock_value: sum(stock, (item) => item.quantity * (company.products.find(item.product_id)?.buy_price ?? 0)),
        cash: sum(session.items, (item) => (item.type === 'cash' ? item.amount : 0)),
        staff: session.items.filter((item) => item.type === 'staff').length,
        blocked,
        items: items.length,
      },
      can_execute: blocked === 0,
    },
  }
}

/** From which states each action starts. */
const STARTS: Record<string, readonly Session['status'][]> = {
  approve: ['draft'],
  execute: ['ready', 'failed'],
  cancel: ['draft', 'ready'],
}

function act(call: Call) {
  const session = sessionsOf(call.company).get(call.id(), 'الجلسة غير موجودة.')
  const action = call.word('action')
  // An unknown action has no entry and is refused the same way. Completed and cancelled sessions
  // accept nothing more, and a failed one can only be executed again.
  if (!STARTS[action]?.includes(session.status)) throw conflict('حالة الجلسة لا تسمح بهذا الإجراء.')
  if (action === 'cancel') session.status = 'cancelled'
  else if (action === 'approve') {
    // Approval uses the same preview the window shows, worked out afresh. It does not reserve
    // anything, so an approved item may still fail when it runs.
    if (!detail(call).preview.can_execute) throw conflict('في الجلسة عناصر محجوبة.')
    session.status = 'ready'
  } else {
    // Filled in on the first execution; a retry keeps it.
    session.backup_path ||= `backups/${numberOf(session)}.zip`
    for (const item of session.items) {
      // Without this a retry would move the goods, money or staff of finished items a second time.
      if (item.state === 'done') continue
      // An item that succeeds on a retry loses its old error, since the message is replaced by
      // null.
      item.error = refusalOf(() => run(call, session, item)) ?? null
      item.state = item.error ? 'failed' : 'done'
    }
    // One failure marks the whole session as failed, but what ran stays done. With 2 of 3 items
    // done, the next execution runs just the third.
    session.status = session.items.some((item) => item.state === 'failed') ? 'failed' : 'completed'
    session.finished_at = timestamp(call.company.now())
  }
  return { session: show(session) }
}
