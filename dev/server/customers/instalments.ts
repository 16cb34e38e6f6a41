/*
 * Keeps the credit plans by which customers pay off an invoice or an older debt. The draft
 * functions return figures with a revision, and each command compares the revision it is sent with
 * one computed afresh before it writes. Commands look up their records, read the body and do the
 * rest inside once, which answers with showPlan. New rows come from newInstalments, while
 * repartition and reschedulePlan store theirs through replaceInstalments, so that the plan's
 * history records each change. Only createDebt posts to the books; the other commands rearrange
 * amounts that are already owed.
 */
import { z } from 'zod'
import { addDays } from '../../../shared/baghdadTime'
import type { Company } from '../company/company'
import { sum } from '../company/lists'
import type { CreditPlan, Instalment, Order } from '../company/records'
import { isLive, owedOn, paidOn, planPaid, planTotal } from '../company/sales'
import { addMonths, businessDate, timestamp } from '../company/time'
import { voucherNumber, vouchersOf } from '../finance/vouchers'
import type { Call } from '../http/call'
import { amount, date, id, key, number, requiredText } from '../http/input'
import { conflict, invalid } from '../http/refusal'
import { expectCurrent, revisionOf } from '../http/revisions'

// Debts that customers pay by instalments. How much is owed never changes here, except when an old debt is recorded.

const MOST_INSTALMENTS = 240
/**
 * The refusal text in openingDebt spells out this figure, so the two must change together.
 */
const LARGEST_DEBT = 2_147_483_647

/**
 * The was_paid flag decides here, not the paid amount. These rows keep their id, number, date and
 * total when repartition divides the rest.
 */
const keptInstalments = (plan: CreditPlan) => plan.installments.filter((instalment) => instalment.was_paid)

function showPlan(plan: CreditPlan) {
  const { id, customer_id, invoice_id, installments, history } = plan
  // The revision covers the plan's id and its instalments, so any altered row makes a revision
  // read earlier stale. History is stored oldest first, because its ids follow its length;
  // toReversed hands out a copy with the newest first and leaves the stored order alone.
  return {
    id,
    customer_id,
    invoice_id,
    total: planTotal(plan),
    paid: planPaid(plan),
    revision: revisionOf([id, installments]),
    installments,
    protected_ids: keptInstalments(plan).map((instalment) => instalment.id),
    history_total: history.length,
    history: history.toReversed(),
  }
}

const customerOf = (call: Call) => call.company.customers.get(call.id('customer'), 'العميل غير موجود.')

function planOf(call: Call) {
  const plan = call.company.plans.get(call.id('plan'), 'خطة الأقساط غير موجودة.')
  // An existing plan id is not enough: the plan must belong to the customer named in the same
  // call.
  if (plan.customer_id !== customerOf(call).id) throw conflict('الخطة لعميل آخر.')
  return plan
}

export const plan = (call: Call) => showPlan(planOf(call))

export function debtDraft(call: Call) {
  const { id: customer_id } = customerOf(call)
  // Plans without an invoice are the ones that createDebt adds. They go into the revision, so a
  // debt added or rescheduled in the meantime makes createDebt refuse an older draft.
  const debts = call.company.plans.rows.filter((plan) => plan.customer_id === customer_id && plan.invoice_id === null)
  return {
    customer_id,
    total: 0,
    paid: 0,
    revision: revisionOf([customer_id, debts.map(({ id, installments }) => [id, installments])]),
    eligible: true,
    blocked_reason: '',
  }
}

/**
 * Older debts have a null invoice_id and so match no order. The result is undefined while the
 * invoice has no plan.
 */
const planOfOrder = (company: Company, order: Order) => company.plans.rows.find((plan) => plan.invoice_id === order.id)

function orderOf(call: Call) {
  const order = call.company.orders.get(call.id('invoice'), 'الفاتورة غير موجودة.')
  if (order.customer_id !== customerOf(call).id) throw conflict('الفاتورة لعميل آخر.')
  return order
}

export function planDraft(call: Call) {
  const { company } = call
  const order = orderOf(call)
  const existing = planOfOrder(company, order)
  // The first reason that applies wins: an existing plan, then an order that is not live, then
  // nothing left to pay. scheduleInvoice refuses with this same text.
  const blocked_reason = existing
    ? 'للفاتورة جدول أقساط.'
    : !isLive(order)
      ? 'الفاتورة راجعة أو ملغية.'
      : owedOn(order) === 0
        ? 'الفاتورة مسددة.'
        : ''
  const paid = paidOn(order)
  // Both type and id must match, since an allocation to something other than an invoice could
  // carry the same number.
  const vouchers = vouchersOf(company).rows.filter((voucher) =>
    voucher.allocations.some(({ type, id }) => type === 'invoice' && id === order.id),
  )
  // With 700 owed and 300 paid, total is 1,000 and scheduleInvoice later splits the remaining 700.
  // A voucher of 500 that gives this invoice 200 is listed with 200, because only the matching
  // allocations are added up.
  return {
    customer_id: order.customer_id,
    invoice_id: order.id,
    total: owedOn(order) + paid,
    paid,
    revision: revisionOf([order.id, owedOn(order), paid, existing?.id ?? null]),
    plan_id: existing?.id ?? null,
    eligible: !blocked_reason,
    blocked_reason,
    historical: order.payments.length
      ? {
          date: businessDate(order.created_at),
          paid,
          payment_count: order.payments.length,
          vouchers: vouchers.map((voucher) => ({
            id: voucher.id,
            number: voucherNumber(voucher),
            date: voucher.transaction_date,
            amount: sum(
              voucher.allocations.filter(({ type, id }) => type === 'invoice' && id === order.id),
              (allocation) => allocation.amount,
            ),
            reversed: voucher.status !== 'posted',
          })),
        }
      : null,
  }
}

/**
 * The count is limited here for the new rows alone; newInstalments checks it again together with
 * the rows that stay.
 */
const partition = z.object({
  idempotency_key: key,
  revision: z.string(),
  count: number.pipe(z.int().min(1).max(MOST_INSTALMENTS)),
  first_due_date: date,
  interval: z.enum(['monthly', 'weekly']),
  reason: requiredText('اكتب سبب الجدولة.').refine((reason) => reason.length >= 3, 'اكتب سبب الجدولة.'),
})

/** Equal parts; the last instalment takes what is left over. */
function newInstalments(
  company: Company,
  total: number,
  { count, first_due_date, interval }: z.infer<typeof partition>,
  kept: readonly Instalment[] = [],
): Instalment[] {
  // A total of at least count keeps the rounded-down part at one dinar or more. The check runs
  // before any instalment id is taken.
  if (total < count || kept.length + count > MOST_INSTALMENTS)
    throw invalid('راجع العدد؛ كل قسط لا يقل عن دينار واحد، والجدول كله حتى 240 قسطاً.')
  // For 1,000 in 3 parts, part is 333 and the last row gets 1,000 - 666 = 334, so the rows add up
  // to the total exactly.
  const part = Math.floor(total / count)
  // Numbering goes on from the highest number kept: after rows 1 and 4 the next is 5. The 0 makes
  // a plan with no kept rows begin at 1.
  const last = Math.max(0, ...kept.map((instalment) => instalment.number))
  // Every date is counted from the first due date, not from the row before, and row 0 falls on
  // that date itself.
  return Array.from({ length: count }, (_, index) => ({
    id: company.nextInstalmentId(),
    number: last + index + 1,
    date: interval === 'weekly' ? addDays(first_due_date, index * 7) : addMonths(first_due_date, index),
    total: index < count - 1 ? part : total - part * (count - 1),
    paid: 0,
  }))
}

/** Puts other instalments in place of a plan's and keeps both on record. */
function replaceInstalments({ company, user }: Call, plan: CreditPlan, after: Instalment[], reason: string) {
  // The history gets deep copies on both sides. The rows in the plan stay live, and a later change
  // to one of them must not rewrite what was recorded.
  const before = structuredClone(plan.installments)
  plan.installments = after
  plan.history.push({
    id: plan.history.length + 1,
    actor: user.name,
    date: timestamp(company.now()),
    reason,
    before,
    after: structuredClone(after),
  })
}

/** Runs a plan command once, however often it is sent. */
const once = (call: Call, idempotencyKey: string, run: () => CreditPlan) =>
  call.once(idempotencyKey, [call.request.path, call.request.body], () => showPlan(run()))

const openingDebt = partition.extend({
  amount: amount.refine((value) => value <= LARGEST_DEBT, 'المبلغ يتجاوز الحد: 2,147,483,647 دينار.'),
  source_reference: requiredText('اكتب مرجع المصدر.').pipe(z.string().min(3).max(80)),
})

/** Records a debt from before the company worked with this system: owed from now on, but no sale and no income. */
export function createDebt(call: Call) {
  call.need('finance.view', 'finance.settings')
  const { company } = call
  const customer = customerOf(call)
  const sent = call.read(openingDebt)
  return once(call, sent.idempotency_key, () => {
    // The check sits inside once, so a command sent again is not measured against the debt that
    // its first sending added.
    expectCurrent(sent.revision, debtDraft(call).revision)
    // A reference must be unique within one customer; two customers may use the same one.
    const isKnown = company.plans.rows.some(
      (plan) => plan.customer_id === customer.id && plan.reference === sent.source_reference,
    )
    if (isKnown) throw conflict('مرجع المصدر مستخدم لدين آخر لهذا العميل.')
    // The instalments are built before add runs, so a refused split leaves neither a plan nor an
    // entry in the books.
    const plan = company.plans.add({
      customer_id: customer.id,
      branch_id: call.branchFor(customer.branch_id),
      invoice_id: null,
      reference: sent.source_reference,
      created_at: timestamp(company.now()),
      installments: newInstalments(company, sent.amount, sent),
      history: [],
    })
    // This comes after add because the entry names the new plan's id as its source. Crediting
    // opening rather than a sales account keeps the debt out of income.
    company.books.post({
      debit: 'receivables',
      credit: 'opening',
      amount: sent.amount,
      description: `دين سابق: ${customer.name} — ${sent.reason}`,
      branch_id: plan.branch_id,
      source: { type: 'customer_debt', id: plan.id },
    })
    return plan
  })
}

/** Splits what is left of an invoice; what was collected before stays as one paid row. */
export function scheduleInvoice(call: Call) {
  const { company } = call
  const order = orderOf(call)
  const sent = call.read(partition)
  return once(call, sent.idempotency_key, () => {
    // The draft is worked out again here, so that the decision rests on the order as it is now and
    // not as the form showed it.
    const draft = planDraft(call)
    if (draft.blocked_reason) throw conflict(draft.blocked_reason)
    expectCurrent(sent.revision, draft.revision)
    const { paid } = draft
    // Earlier payments become a single row numbered 1 that is already fully paid. It is marked
    // was_paid, so repartition leaves it as it is, and the new rows start at number 2.
    const collected: Instalment[] = draft.historical
      ? [
          {
            id: company.nextInstalmentId(),
            number: 1,
            date: businessDate(order.created_at),
            total: paid,
            paid,
            was_paid: true,
          },
        ]
      : []
    return company.plans.add({
      customer_id: order.customer_id,
      branch_id: order.branch_id,
      invoice_id: order.id,
      reference: '',
      created_at: timestamp(company.now()),
      installments: [...collected, ...newInstalments(company, draft.total - paid, sent, collected)],
      history: [],
    })
  })
}

/** Divides the instalments on which nothing is paid anew. */
export function repartition(call: Call) {
  const plan = planOf(call)
  const sent = call.read(partition)
  return once(call, sent.idempotency_key, () => {
    expectCurrent(sent.revision, showPlan(plan).revision)
    const kept = keptInstalments(plan)
    // Kept rows hold back their whole total, not just what was paid on them. In a plan of 1,000
    // with a kept row of 400, 600 is free, and a count of 4 gives rows of 150.
    const free = planTotal(plan) - sum(kept, (instalment) => instalment.total)
    if (free <= 0) throw conflict('كل الأقساط مرتبطة بدفعات أو مسددة.')
    replaceInstalments(call, plan, [...kept, ...newInstalments(call.company, free, sent, kept)], sent.reason)
    return plan
  })
}

const reschedule = partition
  .pick({ idempotency_key: true, revision: true, reason: true })
  .extend({ installments: z.array(z.object({ id, date, total: number.pipe(z.int().min(0)) })) })

/** Moves dates and amounts between the instalments that there are. */
export function reschedulePlan(call: Call) {
  const plan = planOf(call)
  const sent = call.read(reschedule)
  return once(call, sent.idempotency_key, () => {
    expectCurrent(sent.revision, showPlan(plan).revision)
    // The plan's own rows lead, so number, paid and the other fields cannot be changed from the
    // body. A row missing from the body is refused, and so is a total below what is paid: with 100
    // paid, 100 is accepted and 50 is not.
    const after = plan.installments.map((instalment) => {
      const row = sent.installments.find((row) => row.id === instalment.id)
      if (!row || row.total < instalment.paid) throw invalid('قيمة القسط أقل من المدفوع عليه.')
      return { ...instalment, date: row.date, total: row.total }
    })
    // Every existing row was found above, so an equal length rules out unknown or repeated ids in
    // the body. The sum must match because this command may move the debt between rows but not
    // alter it.
    const isComplete = sent.installments.length === after.length
    if (!isComplete || sum(after, (instalment) => instalment.total) !== planTotal(plan))
      throw invalid('مجموع الأقساط يجب أن يساوي أصل الدين.')
    replaceInstalments(call, plan, after, sent.reason)
    return plan
  })
}
