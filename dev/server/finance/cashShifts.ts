/*
 * Runs cash shifts: a box is counted at opening and again at closing, and the counts are compared
 * with its balance in the books. openShift stores the starting figures, preview derives from them
 * what the box should hold now, and closeShift accepts a count only with the token of a preview
 * that still holds. Closing freezes the figures on the shift, after which show reports whether the
 * box's movements up to that time have changed.
 */
import { z } from 'zod'
import { type Company, partOf } from '../company/company'
import { itemsPage } from '../company/lists'
import { Table } from '../company/tables'
import { timestamp } from '../company/time'
import type { Call } from '../http/call'
import { id, number, optionalId, requiredText, text } from '../http/input'
import { conflict, invalid } from '../http/refusal'
import { expectCurrent, revisionOf } from '../http/revisions'

interface CashShift {
  id: number
  name: string
  branch_id: number
  treasury_account_id: number
  status: 'open' | 'closed'
  /**
   * Starts at 1 and goes up at closing. It is also part of the preview's token.
   */
  version: number
  opened_by: string
  closed_by: string | null
  opened_at: string
  closed_at: string | null
  opening_actual: number
  opening_ledger: number
  /**
   * Counted cash minus the ledger, so a negative figure means that cash was short.
   */
  opening_variance: number
  opening_reason: string
  /**
   * This and the next three stay null until closeShift fills them in together.
   */
  actual: number | null
  ledger: number | null
  expected: number | null
  variance: number | null
  reason: string
  /** How many movements the box had had when the shift was closed. */
  movements_at_close: number
}
const shiftsOf = partOf(() => new Table<CashShift>())

/**
 * Zero is a valid count, for an empty box; fractions are refused.
 */
const counted = number.refine((value) => Number.isInteger(value) && value >= 0, 'أدخل النقد الفعلي كعدد صحيح غير سالب')

/** What the box should hold now. Its token lets nobody close on figures that have changed since. */
function preview({ books }: Company, shift: CashShift) {
  const treasury = shift.treasury_account_id
  const ledger = books.balance({ treasury })
  const movements = books.movements(treasury)
  // The number of movements is included because the balance alone can hide a change: 50 in and 50
  // out leave the ledger as it was but add two movements.
  const fingerprint = revisionOf([shift.id, shift.version, ledger, movements.length])
  // Expected starts from the counted cash, not the ledger. Opened with 95 counted against a ledger
  // of 100, and with the ledger now at 130, the box should hold 95 + 130 - 100 = 125. The shortage
  // of 5 at opening is thus not charged again at closing.
  return {
    ledger,
    expected: shift.opening_actual + ledger - shift.opening_ledger,
    net_movement: ledger - shift.opening_ledger,
    token: fingerprint,
    movement_count: movements.filter(({ entry }) => entry.at >= shift.opened_at).length,
    fingerprint,
  }
}

function show(company: Company, { movements_at_close, ...shift }: CashShift) {
  const { books } = company
  const closedAt = shift.closed_at
  // Movements after the closing are left out. If the count differs from the one stored at closing,
  // the entries dated within that time are no longer the same.
  const seen = closedAt ? books.movements(shift.treasury_account_id).filter(({ entry }) => entry.at <= closedAt) : []
  return {
    ...shift,
    account_name: books.treasury.get(shift.treasury_account_id).name,
    ...(closedAt
      ? { ledger_changed_since_close: seen.length !== movements_at_close }
      : { preview: preview(company, { ...shift, movements_at_close }) }),
  }
}

export function listShifts(call: Call) {
  const status = call.query.text('status')
  const shown = shiftsOf(call.company).rows.filter(
    (shift) => (!status || shift.status === status) && call.sees(shift.branch_id),
  )
  return itemsPage(call.query, shown.reverse(), { show: (shift) => show(call.company, shift) })
}

export const shiftDetails = (call: Call) =>
  show(call.company, shiftsOf(call.company).get(call.id(), 'الوردية غير موجودة.'))

const opening = z.object({
  treasury_account_id: id,
  branch_id: optionalId,
  opening_actual: counted,
  name: requiredText('اكتب اسم الوردية.'),
  reason: text,
})

export function openShift(call: Call) {
  const { company } = call
  const sent = call.read(opening)
  const box = company.books.treasury.get(sent.treasury_account_id, 'اختر الصندوق.')
  if (box.type !== 'cash') throw invalid('الوردية للصناديق النقدية فقط.')
  const shifts = shiftsOf(company)
  // Two open shifts on one box would both claim the same movements, so a box has one at a time.
  if (shifts.rows.some((shift) => shift.status === 'open' && shift.treasury_account_id === box.id))
    throw conflict('للصندوق وردية مفتوحة.')
  const ledger = company.books.balance({ treasury: box.id })
  const shift = shifts.add({
    name: sent.name,
    // The form also names a branch for a box that has one of its own.
    branch_id: box.branch_id ?? call.branchFor(sent.branch_id),
    treasury_account_id: box.id,
    status: 'open',
    version: 1,
    opened_by: call.user.name,
    closed_by: null,
    opened_at: timestamp(company.now()),
    closed_at: null,
    opening_actual: sent.opening_actual,
    opening_ledger: ledger,
    opening_variance: sent.opening_actual - ledger,
    opening_reason: sent.reason,
    actual: null,
    ledger: null,
    expected: null,
    variance: null,
    reason: '',
    movements_at_close: 0,
  })
  return show(company, shift)
}

const closing = z.object({ id, version: number, preview_token: text, actual: counted, reason: text })

export function closeShift(call: Call) {
  const { company } = call
  const sent = call.read(closing)
  const shift = shiftsOf(company).get(sent.id, 'الوردية غير موجودة.')
  // This comes before the version check, because closing raises the version and a second attempt
  // would otherwise be told of stale data instead of a closed shift.
  if (shift.status === 'closed') throw conflict('الوردية مغلقة مسبقاً.')
  expectCurrent(sent.version, shift.version)
  // The figures are computed again rather than taken from the request; the token shows that the
  // person closing saw these same ones.
  const { ledger, expected, token } = preview(company, shift)
  if (sent.preview_token !== token) throw conflict('تغيّرت حركات الصندوق. راجع الأرقام وأعد الإقفال.')
  // The values are worked out before any is assigned, so version + 1 starts from the old version.
  // With 125 expected and 123 counted, the variance is -2. The number of movements is stored as
  // the basis for show's later comparison.
  Object.assign(shift, {
    status: 'closed',
    version: shift.version + 1,
    closed_by: call.user.name,
    closed_at: timestamp(company.now()),
    actual: sent.actual,
    ledger,
    expected,
    variance: sent.actual - expected,
    reason: sent.reason,
    movements_at_close: company.books.movements(shift.treasury_account_id).length,
  } satisfies Partial<CashShift>)
  return show(company, shift)
}
