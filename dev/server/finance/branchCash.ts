/*
 * Moves cash between the boxes of branches by way of a request that is approved and then received.
 * A transfer goes from pending to approved to completed; it can be rejected while pending and
 * cancelled until it is received. actionsFor decides which steps a caller may take, record sets
 * the status together with its event, and moveCash posts to the books only on receipt. The
 * transfers live in one table per company, which list, create and act share.
 */
import { z } from 'zod'
import { type Company, partOf } from '../company/company'
import { search, sum } from '../company/lists'
import { Table } from '../company/tables'
import { businessDate, timestamp } from '../company/time'
import type { Call } from '../http/call'
import { amount, flag, id, key, requiredText, text } from '../http/input'
import { conflict, forbidden, invalid } from '../http/refusal'
import type { Group } from '../http/router'

// Everybody may look; each transfer says what its reader may do with it.
export const branchCash: Group = {
  ok: {
    'GET /api/v1/desktop/branch-cash/meta': ['signed in', meta],
    'GET /api/v1/desktop/branch-cash': ['signed in', list],
    'POST /api/v1/desktop/branch-cash': ['signed in', create],
    'POST /api/v1/desktop/branch-cash/{id}/{action:approve|receive|reject|cancel}': ['signed in', act],
  },
}

/**
 * The keys are also the source of the Status type, so a new status begins here. act puts the label
 * into its refusal to say where the transfer stands.
 */
const STATUS_LABELS = {
  pending: 'بانتظار الاعتماد',
  approved: 'بانتظار الاستلام',
  completed: 'مكتمل',
  rejected: 'مرفوض',
  cancelled: 'ملغى',
}
type Status = keyof typeof STATUS_LABELS
type Action = 'approve' | 'receive' | 'reject' | 'cancel'

/**
 * A transfer changes its status through record, so that the status and the last event agree.
 */
interface CashTransfer {
  id: number
  status: Status
  from_account_id: number
  to_account_id: number
  amount: number
  reason: string
  reference: string
  created_at: string
  completed_at: string
  /**
   * act fills this in when a step ends the transfer.
   */
  closed_reason: string
  /**
   * Oldest first. The first event is the request, and its user_id tells who may cancel without the
   * right to approve. The status in an event is the one reached by that step.
   */
  events: { action: 'create' | Action; user_id: number; at: string; status: Status; reason: string }[]
}

/**
 * The table starts with two transfers of 1,500,000, one pending and one approved, both dated 20
 * hours before the company's present time.
 */
export const cashTransfers = partOf((company) => {
  const transfers = new Table<CashTransfer>()
  const yesterday = timestamp(company.now().getTime() - 20 * 3600_000)
  const request = { amount: 1_500_000, reference: '', completed_at: '', closed_reason: '', created_at: yesterday }
  const ask = (from: number, to: number, reason: string, user_id: number) => {
    const event = { action: 'create', user_id, at: yesterday, status: 'pending', reason } as const
    const accounts = { from_account_id: from, to_account_id: to }
    return transfers.add({ ...request, ...accounts, status: 'pending', reason, events: [event] })
  }
  ask(1, 2, 'تغذية صندوق المنصور', 7)
  const approved = ask(1, 3, 'مصاريف معرض البصرة', 8)
  // Status and event are set by hand because record needs a call with a signed-in user, which does
  // not exist while the table is being built.
  approved.status = 'approved'
  approved.events.push({ action: 'approve', user_id: 1, at: yesterday, status: 'approved', reason: '' })
  return transfers
})

/**
 * Approved transfers still count as open, since no money has moved until the receiving side
 * confirms.
 */
export const isOpen = (transfer: CashTransfer) => transfer.status === 'pending' || transfer.status === 'approved'

/** Only a branch's own boxes take part; the shared bank accounts belong to finance. */
const boxesOf = (company: Company) =>
  company.books.treasury.rows.flatMap((account) =>
    account.branch_id === null ? [] : [{ ...account, branch: company.branches.get(account.branch_id) }],
  )

/**
 * Any one of three is enough: the right to see all branches, the user's own branch, or one of the
 * extra branches.
 */
const worksIn = (call: Call, branchId: number) =>
  call.can('view_all_branches') || call.user.branch_id === branchId || call.user.extra_branch_ids.includes(branchId)

const pendingOf = (company: Company) => {
  // Both starting transfers are open, so on them alone this gives a count of 2 and an amount of
  // 3,000,000.
  const open = cashTransfers(company).rows.filter(isOpen)
  return { count: open.length, amount: sum(open, (transfer) => transfer.amount) }
}

/**
 * create takes its checks from this answer too, so what the form offers and what the server
 * accepts follow the same rules.
 */
function meta(call: Call) {
  const { company } = call
  const maySend = call.can('finance.create') || call.can('pay_orders')
  return {
    accounts: boxesOf(company).map(({ id, name, type, branch }) => {
      // Boxes of other branches are listed because they can be receivers, but their balance is
      // given as null.
      const isMine = worksIn(call, branch.id)
      return {
        id,
        name,
        type,
        branch_id: branch.id,
        branch_name: branch.name,
        can_send_from: maySend && isMine,
        balance: isMine ? company.books.balance({ treasury: id }) : null,
      }
    }),
    can_execute_now: call.can('manage_branches') && call.can('finance.approve'),
    pending: pendingOf(company),
  }
}

/** What the caller may do with a transfer now. */
function actionsFor(call: Call, transfer: CashTransfer): Record<Action, boolean> {
  // An account without a branch counts as branch 0, which gives worksIn a number to compare.
  const box = (id: number) => call.company.books.treasury.get(id).branch_id ?? 0
  const { status, events } = transfer
  const approves = call.can('finance.approve')
  // Approving and rejecting depend on a permission, receiving on working in the branch of the
  // destination box. Cancelling is open to approvers and to whoever made the request, as long as
  // the transfer is open.
  return {
    approve: status === 'pending' && approves,
    receive: status === 'approved' && worksIn(call, box(transfer.to_account_id)),
    reject: status === 'pending' && approves,
    cancel: isOpen(transfer) && (approves || events[0]?.user_id === call.user.id),
  }
}

function show(call: Call, transfer: CashTransfer) {
  const { company } = call
  const boxes = boxesOf(company)
  const from = boxes.find((box) => box.id === transfer.from_account_id)
  const to = boxes.find((box) => box.id === transfer.to_account_id)
  // Takes the first event of that action. A step that has not happened passes null to userName.
  const by = (action: string) =>
    company.userName(transfer.events.find((event) => event.action === action)?.user_id ?? null)
  const can = actionsFor(call, transfer)
  // Transfer 12 gets the number BC-00012. Longer ids are not cut: 123456 gives BC-123456.
  return {
    id: transfer.id,
    number: `BC-${String(transfer.id).padStart(5, '0')}`,
    status: transfer.status,
    status_label: STATUS_LABELS[transfer.status],
    amount: transfer.amount,
    currency: 'IQD',
    from_account: from?.name ?? '',
    to_account: to?.name ?? '',
    from_branch: from?.branch.name ?? '',
    to_branch: to?.branch.name ?? '',
    from_branch_id: from?.branch.id ?? 0,
    to_branch_id: to?.branch.id ?? 0,
    transfer_date: businessDate(transfer.created_at),
    reference: transfer.reference,
    reason: transfer.reason,
    notes: '',
    requested_by: by('create'),
    approved_by: by('approve'),
    received_by: by('receive'),
    closed_reason: transfer.closed_reason,
    created_at: transfer.created_at,
    completed_at: transfer.completed_at,
    posted: transfer.status === 'completed',
    events: transfer.events.map(({ user_id, ...event }) => ({ ...event, name: company.userName(user_id) })),
    can_approve: can.approve,
    can_receive: can.receive,
    can_reject: can.reject,
    can_cancel: can.cancel,
  }
}

function list(call: Call) {
  const status = call.query.text('status')
  // Rows are shown before the branch filter because the branch ids it needs are worked out in
  // show. The reversal puts the newest first and touches only the filtered copy, not the table.
  const rows = cashTransfers(call.company)
    .rows.filter((transfer) => (status === 'open' ? isOpen(transfer) : !status || transfer.status === status))
    .map((transfer) => show(call, transfer))
    .filter((transfer) => worksIn(call, transfer.from_branch_id) || worksIn(call, transfer.to_branch_id))
    .reverse()
  return {
    rows: search(rows, call.query.text('search'), (row) => `${row.number} ${row.reference} ${row.reason}`),
    pending: pendingOf(call.company),
  }
}

const request = z.object({
  operation_id: key,
  from_account_id: id,
  to_account_id: id,
  amount,
  reason: requiredText('اكتب سبب التحويل.').refine((reason) => reason.length >= 3, 'اكتب سبب التحويل.'),
  reference: text,
  execute_now: flag,
})

function create(call: Call) {
  const { company } = call
  const sent = call.read(request)
  // The key and the execute_now flag are taken out so that fields holds just what is stored on the
  // transfer.
  const { operation_id, execute_now, ...fields } = sent
  // Only the id passes through once. The transfer is looked up and shown afterwards, in the state
  // it has by then.
  const id = call.once(operation_id, sent, () => {
    const { accounts, can_execute_now } = meta(call)
    // The accounts come from boxesOf, so an account without a branch is found neither as sender
    // nor as receiver.
    const from = accounts.find((account) => account.id === sent.from_account_id)
    if (!from?.can_send_from) throw forbidden('لا يمكنك الإرسال من هذا الصندوق.')
    if (from.id === sent.to_account_id || !accounts.some((account) => account.id === sent.to_account_id))
      throw invalid('اختر صندوقاً مستلماً آخر.')
    if (execute_now && !can_execute_now) throw forbidden('التنفيذ المباشر للمدير العام.')
    // Funds are checked at the request and again in moveCash, because the balance may fall while
    // the transfer waits.
    company.books.expectFunds(from.id, sent.amount)
    const transfer = cashTransfers(company).add({
      ...fields,
      status: 'pending',
      created_at: timestamp(company.now()),
      completed_at: '',
      closed_reason: '',
      events: [],
    })
    // The event list starts empty, so this call makes the request its first event, as actionsFor
    // expects.
    record(call, transfer, 'create', 'pending', sent.reason)
    // Immediate execution goes through the same steps, so the history still holds create, approve
    // and receive in that order.
    if (execute_now) {
      record(call, transfer, 'approve', 'approved', '')
      receive(call, transfer)
    }
    return transfer.id
  })
  return { transfer: show(call, cashTransfers(company).get(id)) }
}

function record(call: Call, transfer: CashTransfer, action: 'create' | Action, status: Status, reason: string) {
  transfer.status = status
  const at = timestamp(call.company.now())
  transfer.events.push({ action, user_id: call.user.id, at, status, reason })
}

/** The money moves only now, from box to box. */
function receive(call: Call, transfer: CashTransfer) {
  // The money goes first: if the funds check refuses, the transfer stays approved and no receipt
  // is recorded.
  moveCash(call.company, transfer, { type: 'branch_cash', id: transfer.id })
  record(call, transfer, 'receive', 'completed', '')
  transfer.completed_at = timestamp(call.company.now())
}

/**
 * The caller supplies the source, so the entry points back to whatever record caused the movement.
 * The receiving box is debited and the sending box credited with the same amount, which leaves the
 * total over both unchanged.
 */
export function moveCash(
  company: Company,
  { from_account_id, to_account_id, amount }: Pick<CashTransfer, 'from_account_id' | 'to_account_id' | 'amount'>,
  source: { type: string; id: number },
) {
  const { books } = company
  books.expectFunds(from_account_id, amount)
  const from = books.treasury.get(from_account_id)
  const to = books.treasury.get(to_account_id)
  books.post({
    debit: { treasury: to.id },
    credit: { treasury: from.id },
    amount,
    description: `تحويل من ${from.name} إلى ${to.name}`,
    branch_id: from.branch_id,
    source,
  })
}

function act(call: Call) {
  const transfer = cashTransfers(call.company).get(call.id(), 'التحويل غير موجود.')
  // The route pattern admits just the four words of Action, which is what the cast relies on.
  const action = call.word('action') as Action
  const { reason } = call.read(z.object({ reason: text }))
  // This one check covers both the transfer's status and the caller's rights, so a second approval
  // is refused like one without permission.
  if (!actionsFor(call, transfer)[action])
    throw conflict(`لا يمكن تنفيذ الإجراء؛ التحويل ${STATUS_LABELS[transfer.status]}.`)
  if (action === 'receive') receive(call, transfer)
  else
    record(
      call,
      transfer,
      action,
      action === 'approve' ? 'approved' : action === 'reject' ? 'rejected' : 'cancelled',
      reason,
    )
  // The status is read after the step. Approval leaves the transfer open, so its reason is kept in
  // the event alone.
  if (!isOpen(transfer)) transfer.closed_reason = reason
  return { transfer: show(call, transfer) }
}
