/*
 * Works out what sellers earn on paid orders and carries each commission through approval, payout
 * and, where a sale falls through, taking back. Nothing runs in the background: readings and the
 * commands on commissions call update first, which counts newly paid orders and then looks for
 * orders that are no longer live. The set of counted orders and the monthly sales totals are
 * shared state that keeps an order from earning twice and tells targets and tiers where the month
 * stands. Policies stay sorted by starting date, and update relies on that order when it picks
 * one.
 */
import { z } from 'zod'
import { type Company, partOf } from '../company/company'
import { sum } from '../company/lists'
import type { Order } from '../company/records'
import { isLive, owedOn, paidOn, totalOf } from '../company/sales'
import { postExpense } from '../company/spending'
import { Table } from '../company/tables'
import { addMonths, businessDate, timestamp } from '../company/time'
import type { Call } from '../http/call'
import { date, id, number, requiredText } from '../http/input'
import { conflict, invalid } from '../http/refusal'
import { expectCurrent } from '../http/revisions'
import { hrOf, payloadOf, personName, personOf, remember, revise, today } from './records'

/**
 * Which fields matter depends on the policy's kind: fixed serves both "fixed" and "target",
 * basis_points serves "sales", "profit" and "product", and "tiered" reads only the rates inside
 * tiers.
 */
interface Rules {
  fixed: number
  target: number
  basis_points: number
  product_id?: number
  tiers?: { up_to: number; basis_points: number }[]
}

interface Policy {
  id: number
  person_id: number
  effective_from: string
  kind: 'fixed' | 'sales' | 'profit' | 'product' | 'target' | 'tiered'
  rules: Rules
}

/**
 * Rows from "change" carry a negative amount and point to the row they reverse; the others leave
 * original_id null.
 */
interface Commission {
  id: number
  person_id: number
  invoice_id: number
  /** "legacy": from before there were policies. "change": takes one back whose sale fell through. */
  source: 'hr' | 'legacy' | 'change'
  /**
   * "adjustment" is the waiting state of a change; approval turns it into "approved" with paid
   * equal to amount, so nothing remains on it.
   */
  status: 'pending' | 'approved' | 'paid' | 'void' | 'adjustment'
  amount: number
  paid: number
  date: string
  version: number
  /**
   * Set when the sale fell through after approval. It blocks payout and keeps update from adding a
   * second change for the same row.
   */
  has_changes: boolean
  /** What a change takes back. */
  original_id: number | null
}

const commissionsOf = partOf(() => ({
  policies: new Table<Policy>(),
  commissions: new Table<Commission>(),
  /** Orders that have been looked at. */
  counted: new Set<number>(),
  /** Sales by person and month, for targets and tiers. */
  sales: new Map<string, number>(),
}))

export const policiesOf = (company: Company) => commissionsOf(company).policies

/**
 * The given fields are spread last, so a caller can override the defaults, as update does with
 * status and original_id for a change.
 */
export const addCommission = (
  company: Company,
  fields: Pick<Commission, 'person_id' | 'invoice_id' | 'source' | 'amount' | 'date'> & Partial<Commission>,
) =>
  commissionsOf(company).commissions.add({
    status: 'pending',
    paid: 0,
    version: 1,
    has_changes: false,
    original_id: null,
    ...fields,
  })

/**
 * 10,000 basis points are the whole: 12,345 at 250 gives 308.625, rounded to 309.
 */
const share = (value: number, basisPoints: number) => Math.round((value * basisPoints) / 10_000)

/** What a sale earns the seller, who had sold so much in that month before. */
function earned({ kind, rules }: Policy, order: Order, before: number) {
  const total = totalOf(order)
  const lines = (amountOf: (item: Order['items'][number]) => number) => sum(order.items, amountOf)
  switch (kind) {
    case 'fixed':
      return rules.fixed
    case 'sales':
      return share(total, rules.basis_points)
    case 'profit':
      // A sale below cost counts as no profit, so a loss never turns into a negative commission.
      return share(Math.max(0, total - lines((item) => item.quantity * item.cost)), rules.basis_points)
    case 'product':
      return share(
        lines((item) => (item.product_id === rules.product_id ? item.quantity * item.price : 0)),
        rules.basis_points,
      )
    case 'target':
      // Pays once, on the order that crosses the line. With a target of 1,000, an order of 200
      // after 900 earns the fixed sum; the next one starts from 1,100 and earns nothing.
      return before < rules.target && before + total >= rules.target ? rules.fixed : 0
    case 'tiered': {
      // Each tier covers sales from the previous up_to to its own, so tiers have to come in
      // ascending order. With 1% up to 1,000 and 2% up to 3,000, an order of 700 after 800 earns 2
      // on the first 200 and 10 on the other 500. Sales above the last up_to earn nothing.
      let from = 0
      return sum(rules.tiers ?? [], ({ up_to, basis_points }) => {
        // The overlap of this order with the tier; zero or negative when the order lies wholly
        // outside it.
        const part = Math.min(before + total, up_to) - Math.max(before, from)
        from = up_to
        return part > 0 ? share(part, basis_points) : 0
      })
    }
    default:
      // Fails type checking when a kind is added to Policy without a case here.
      return kind satisfies never
  }
}

/** Counts the sales that were paid since the last look, and notices those that fell through. */
function update(company: Company) {
  const { policies, commissions, counted, sales } = commissionsOf(company)
  // Orders name the user who sold, policies name the person, so this map leads from one to the
  // other.
  const sellers = new Map(company.people.rows.map((person) => [person.employee_id, person]))
  // With no policies, "9999" sorts after the payment dates, so no order is counted yet and a first
  // policy can still reach back to them.
  const first = policies.rows.map((policy) => policy.effective_from).sort()[0] ?? '9999'
  const paid = company.orders.rows.flatMap((order) => {
    const date = order.payments.at(-1)?.at ?? ''
    // Orders dropped here are not marked as counted, so one that is still owed is looked at again
    // once it is settled.
    if (date < first || counted.has(order.id) || !isLive(order) || owedOn(order) || paidOn(order) <= 0) return []
    return [{ order, date }]
  })
  // Oldest payment first, because targets and tiers depend on what was sold earlier in the month.
  for (const { order, date } of paid.sort((a, b) => (a.date < b.date ? -1 : 1))) {
    // Marked even if no seller or policy is found below, so a policy added later does not pick
    // this order up; assign still can.
    counted.add(order.id)
    const person = sellers.get(order.user_id)
    // The last match is the newest policy already in force on the day of payment, as the rows are
    // sorted by effective_from.
    const policy = policies.rows.findLast(
      ({ person_id, effective_from }) => person_id === person?.id && effective_from <= businessDate(date),
    )
    if (!person || !policy) continue
    // One running total per person and month, under a key such as "7 2024-05".
    const month = `${person.id} ${businessDate(date).slice(0, 7)}`
    const before = sales.get(month) ?? 0
    // The total grows even when the order earns nothing, or a target would never be reached. The
    // amount is worked out from the total before this order.
    sales.set(month, before + totalOf(order))
    const amount = earned(policy, order, before)
    if (amount) addCommission(company, { person_id: person.id, invoice_id: order.id, source: 'hr', amount, date })
  }
  for (const commission of commissions.rows) {
    // Legacy rows are left alone until imported. Changes added below have another source, so they
    // are passed over too.
    if (commission.source !== 'hr' || commission.has_changes || commission.status === 'void') continue
    if (isLive(company.orders.get(commission.invoice_id))) continue
    // Nothing was promised yet, so a pending row is simply dropped. An approved or paid one keeps
    // its status and gets a counter-row instead: 5,000 is answered by -5,000, which waits for
    // approveChange.
    if (commission.status === 'pending') commission.status = 'void'
    else {
      commission.has_changes = true
      addCommission(company, {
        person_id: commission.person_id,
        invoice_id: commission.invoice_id,
        source: 'change',
        status: 'adjustment',
        amount: -commission.amount,
        date: timestamp(company.now()),
        original_id: commission.id,
      })
    }
  }
  return commissions
}

/**
 * A void row owes nothing even if it was paid, and an open change is no debt to the person.
 */
const remainingOf = ({ status, amount, paid }: Commission) =>
  status === 'void' || status === 'adjustment' ? 0 : amount - paid

export const allCommissions = (company: Company) => update(company).rows

/**
 * original_id is taken out so that it does not reach the answer, then put back just for
 * remainingOf, which takes a whole Commission.
 */
export const showCommission = (company: Company, { original_id, ...commission }: Commission) => ({
  ...personName(company, commission.person_id),
  ...commission,
  entity_id: commission.id,
  remaining: remainingOf({ original_id, ...commission }),
  calculation: { invoice_total: totalOf(company.orders.get(commission.invoice_id)) },
})

/**
 * Adds up only what is still unpaid, for the people given; changes add nothing to either figure.
 */
export function commissionsDue(company: Company, people: ReadonlySet<number>) {
  const total = (status: Commission['status']) =>
    sum(allCommissions(company), (commission) =>
      commission.status === status && people.has(commission.person_id) ? remainingOf(commission) : 0,
    )
  return { commission_due: total('approved'), commission_pending: total('pending') }
}

function opened(call: Call, commissionId: number, source: Commission['source'], version?: number) {
  // The update comes first, so a sale that has just fallen through is noticed before the caller
  // checks the status.
  const commission = update(call.company).get(commissionId, 'العمولة غير موجودة.')
  personOf(call, commission.person_id, 'hr.commission.view')
  // Import sends no version; there the check on source is what stops a second run.
  if (version !== undefined) expectCurrent(version, commission.version)
  if (commission.source !== source) throw conflict('حالة العمولة لا تسمح بهذا الإجراء.')
  return commission
}

const commissionAction = z.object({ commission_id: id, version: number })

export const commissionCommands = {
  approve(call: Call) {
    const { commission_id, version } = payloadOf(call, commissionAction)
    const commission = opened(call, commission_id, 'hr', version)
    if (commission.status !== 'pending') throw conflict('العمولة معتمدة أو ملغاة مسبقاً.')
    return revise(commission, { status: 'approved' })
  },

  pay(call: Call) {
    const { company } = call
    const { commission_id, version, treasury_account_id } = payloadOf(
      call,
      commissionAction.extend({ treasury_account_id: id }),
    )
    const commission = opened(call, commission_id, 'hr', version)
    const amount = remainingOf(commission)
    // An approved row whose sale fell through is refused here as well, until its change has been
    // settled.
    if (commission.status !== 'approved' || commission.has_changes || !amount)
      throw conflict('العمولة غير معتمدة أو مصروفة مسبقاً.')
    // Funds and the open day are checked before the first write, so a refusal leaves no expense
    // and no half-paid commission.
    company.books.expectFunds(treasury_account_id, amount)
    company.books.expectOpen(today(company))
    const { name, branch_id } = company.people.get(commission.person_id)
    const expense = company.expenses.add({
      title: `عمولة ${name} — طلب #${commission.invoice_id}`,
      category: 'salaries',
      amount,
      note: '',
      expense_date: today(company),
      post_time: '',
      treasury_account_id,
      branch_id,
      status: 'scheduled',
      series: null,
      is_payroll: true,
      created_at: timestamp(company.now()),
    })
    postExpense(company, expense)
    // Payment is always in full, which brings the remainder to 0; there are no part payments.
    Object.assign(commission, { status: 'paid', paid: commission.amount, version: commission.version + 1 })
    remember(company, commission.person_id, 'commission.pay', `#${commission.invoice_id}`)
    return { id: commission.id, version: commission.version, remaining: 0 }
  },

  /** Brings one from before the policies into today's course of approval. */
  import(call: Call) {
    const { legacy_id } = payloadOf(call, z.object({ legacy_id: id }))
    const commission = opened(call, legacy_id, 'legacy')
    // A paid legacy row may not carry its paid amount. Without this, one of 10,000 with 0 paid
    // would show 10,000 as remaining.
    if (commission.status === 'paid') Object.assign(commission, { paid: commission.amount })
    // As "hr", the row can be approved and paid, and update starts watching its order.
    return revise(commission, { source: 'hr' })
  },

  /** Takes back a commission whose sale fell through; what was paid out comes off later salaries. */
  approveChange(call: Call) {
    const { company } = call
    const sent = payloadOf(
      call,
      z.object({
        change_id: id,
        version: number,
        reason: requiredText('اكتب سبب اعتماد التسوية.'),
        first_month: z.union([z.string().regex(/^\d{4}-\d{2}$/), z.literal('')]).default(''),
        instalments: number.pipe(z.int().min(1).max(60)),
      }),
    )
    const change = opened(call, sent.change_id, 'change', sent.version)
    if (change.status !== 'adjustment') throw conflict('التسوية معتمدة مسبقاً.')
    const original = commissionsOf(company).commissions.get(change.original_id)
    // The starting month is needed only when money went out; an unpaid commission is just voided.
    if (original.paid && !sent.first_month) throw invalid('اختر بداية استرداد العمولة المصروفة.')
    // Rounded up so the instalments cover the sum: 10,000 in 3 gives 3,334, 3,334 and 3,332. Small
    // sums can end early, as 5 in 4 gives 2, 2 and 1. With nothing paid the loop does not run.
    const part = Math.ceil(original.paid / sent.instalments)
    for (let left = original.paid, step = 0; left > 0; left -= part, step++)
      hrOf(company).adjustments.add({
        person_id: original.person_id,
        month: addMonths(`${sent.first_month}-01`, step).slice(0, 7),
        kind: 'deduction',
        title: `استرداد عمولة طلب #${original.invoice_id}`,
        amount: Math.min(part, left),
      })
    Object.assign(original, { status: 'void', has_changes: false, version: original.version + 1 })
    // Paid takes the same negative amount, so the approved change leaves no remainder in the sums
    // due.
    return revise(change, { status: 'approved', paid: change.amount })
  },

  /** Credits a sale to somebody else than the cashier. */
  assign(call: Call) {
    const { company } = call
    const { person_id, invoice_id } = payloadOf(call, z.object({ person_id: id, invoice_id: id }))
    const person = personOf(call, person_id, 'hr.commission.manage')
    const order = company.orders.get(invoice_id, `الطلب #${invoice_id} غير موجود.`)
    const policy = policiesOf(company).rows.findLast((policy) => policy.person_id === person.id)
    if (!policy) throw conflict('لا توجد سياسة عمولة لهذا الموظف.')
    // Runs before the earlier rows are read, so the cashier's own commission already exists and
    // can be voided below.
    const commissions = update(company)
    const earlier = commissions.rows.filter((entry) => entry.invoice_id === invoice_id && entry.status !== 'void')
    if (earlier.some((entry) => entry.status !== 'pending')) throw conflict('عمولة هذه الفاتورة معتمدة مسبقاً.')
    // With 0 as the sales before, targets and tiers are judged on this order alone.
    const amount = earned(policy, order, 0)
    if (!isLive(order) || !amount) throw conflict('لا تستحق هذه الفاتورة عمولة حسب سياسة الموظف.')
    // Voided only after the last refusal, so a failed assignment leaves the earlier commission
    // standing.
    for (const entry of earlier) entry.status = 'void'
    // The order may not be paid yet; marking it now keeps update from crediting the cashier as
    // well later on.
    commissionsOf(company).counted.add(order.id)
    const at = timestamp(company.now())
    return { id: addCommission(company, { person_id: person.id, invoice_id, source: 'hr', amount, date: at }).id }
  },

  addPolicy(call: Call) {
    const { company } = call
    // Whatever is not taken out by name becomes the stored rules.
    const { person_id, effective_from, kind, ...rules } = payloadOf(call, policy)
    const person = personOf(call, person_id, 'hr.commission.manage')
    if (kind === 'product') company.products.get(rules.product_id, 'المنتج غير موجود.')
    if (kind === 'tiered' && !rules.tiers?.length) throw invalid('أضف شريحة واحدة على الأقل.')
    const { rows } = policiesOf(company)
    const { id: policyId } = policiesOf(company).add({ person_id: person.id, effective_from, kind, rules })
    // Sorts the table's rows in place for update's search from the end. Equal dates keep their
    // order, so of two policies starting the same day the one added later wins.
    rows.sort((a, b) => (a.effective_from < b.effective_from ? -1 : a.effective_from > b.effective_from ? 1 : 0))
    return { id: policyId }
  },
}

const whole = number.pipe(z.int().min(0))
const basisPoints = number.pipe(z.int().min(0).max(10_000))
/**
 * fixed, target and basis_points must be sent for every kind, even where the kind does not use
 * them; product_id and tiers may be left out.
 */
const policy = z.object({
  person_id: id,
  effective_from: date,
  kind: z.enum(['fixed', 'sales', 'profit', 'product', 'target', 'tiered']),
  fixed: whole,
  target: whole,
  basis_points: basisPoints,
  product_id: id.optional(),
  tiers: z
    .array(z.object({ up_to: whole, basis_points: basisPoints }))
    .max(10)
    .optional(),
})
