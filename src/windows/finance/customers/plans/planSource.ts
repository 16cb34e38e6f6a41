import type {
  Instalment,
  InstalmentPlan,
  InvoiceScheduleDraft,
  OpeningDebtDraft,
} from '../../../../api/kestav/customers'
import type { PlannedInstalment } from '../../instalmentSchedule'

/** What is to be divided: a debt from before the system, what is left of an invoice, or a plan's free instalments. */
export type PlanTarget = { kind: 'debt' } | { kind: 'invoice'; id: number } | { kind: 'plan'; id: number }

type Voucher = NonNullable<InvoiceScheduleDraft['historical']>['vouchers'][number]

export type PlanSource = {
  total: number
  paid: number
  revision: string
  /** Why there is nothing to divide; empty otherwise. */
  blocked: string
  /** Instalments that stay as they are. */
  fixed: Instalment[]
  /** The first of them sums up what was collected before there were instalments. */
  isHistorical: boolean
  vouchers: Voucher[]
}

const sumOf = (rows: readonly { total: number }[]) => rows.reduce((sum, { total }) => sum + total, 0)

export const debtSource = ({ total, paid, revision, blocked_reason }: OpeningDebtDraft): PlanSource => ({
  total,
  paid,
  revision,
  blocked: blocked_reason,
  fixed: [],
  isHistorical: false,
  vouchers: [],
})

export function invoiceSource({ invoice_id, historical, ...draft }: InvoiceScheduleDraft): PlanSource {
  if (!historical) return debtSource(draft)
  const { date, paid, vouchers } = historical
  const summary = { id: invoice_id, number: 1, date, total: paid, paid }
  return { ...debtSource(draft), fixed: [summary], isHistorical: true, vouchers }
}

export function planSource({ total, paid, revision, installments, protected_ids = [] }: InstalmentPlan): PlanSource {
  const fixed = installments.filter((instalment) => instalment.paid > 0 || protected_ids.includes(instalment.id))
  const isBlocked = total - sumOf(fixed) <= 0
  return {
    total,
    paid,
    revision,
    fixed,
    blocked: isBlocked ? 'كل الأقساط مرتبطة بدفعات أو مسددة؛ يمكن تعديل المواعيد من الجدول الحالي' : '',
    isHistorical: false,
    vouchers: [],
  }
}

export type PlanFields = {
  count: number
  first: string
  interval: 'monthly' | 'weekly'
  reason: string
  /** Of an opening debt, with its reference. */
  amount: number
  reference: string
}

export const MOST_INSTALMENTS = 240
/** The server keeps a debt in 32 bits. */
export const LARGEST_DEBT = 2_147_483_647
export const REASON_LENGTH = { debt: 120, invoice: 500, plan: 500 }

/** What the new instalments will share. */
export const freeAmount = ({ total, fixed }: PlanSource, isDebt: boolean, amount: number): number =>
  (isDebt ? amount : total) - sumOf(fixed)

const isBetween = (text: string, least: number, most: number) =>
  text.trim().length >= least && text.trim().length <= most

export function isPlanReady(
  { blocked, fixed }: PlanSource,
  { kind }: PlanTarget,
  { reason, amount, reference }: PlanFields,
  preview: readonly PlannedInstalment[],
): boolean {
  const isDivided = preview.length > 0 && fixed.length + preview.length <= MOST_INSTALMENTS
  const isDescribed = isBetween(reason, 3, REASON_LENGTH[kind])
  const isRecorded = kind !== 'debt' || (amount <= LARGEST_DEBT && isBetween(reference, 3, 80))
  return blocked === '' && isDivided && isDescribed && isRecorded
}
