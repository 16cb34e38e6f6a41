import { z } from 'zod'
import type { RecoveryCommandList } from '../../../shared/recovery'
import { desktopBridge } from '../bridge'
import { KestavApiError } from '../errors'
import { type ApiRequest, acknowledgeCustomerCommand, parseApiResponse, type RequestBody } from '../request'
import { get, post } from './calls'
import { countInt, csvExport, itemsPage, nullableNumber, positiveInt, revision, unwrapSuccessData } from './schemas'

const amountFrom0 = z.number().min(0)
const optionalDocument = positiveInt.nullable()

const customerRecord = z.object({
  id: positiveInt,
  name: z.string(),
  phone: z.string(),
  phone2: z.string(),
  city: z.string(),
  address: z.string(),
  notes: z.string(),
  branch_id: nullableNumber,
  debt: amountFrom0,
  /** The part of the debt that is past its day. */
  overdue: amountFrom0,
  created_at: z.string().nullable(),
  revision,
})
export type CustomerRecord = z.infer<typeof customerRecord>

const customerInvoiceRow = z.object({
  id: z.number(),
  number: z.string(),
  date: z.string().nullable(),
  status: z.string(),
  payment_status: z.string(),
  total: z.number(),
  paid: z.number(),
})
export type CustomerInvoiceRow = z.infer<typeof customerInvoiceRow>

const customerInstalmentRow = z.object({
  id: z.number(),
  plan_id: z.number(),
  invoice_id: nullableNumber,
  number: z.number(),
  date: z.string(),
  total: z.number(),
  paid: z.number(),
  remaining: z.number(),
  status: z.string(),
})
export type CustomerInstalmentRow = z.infer<typeof customerInstalmentRow>

const receivableDocument = z.object({
  /** A credit plan is a debt without an invoice. */
  kind: z.enum(['invoice', 'credit_plan']),
  id: positiveInt,
  branch_id: positiveInt.nullable().default(null),
  invoice_id: optionalDocument,
  date: z.string().nullable(),
  description: z.string(),
  total: z.number(),
  paid: z.number(),
  remaining: amountFrom0,
})
export type ReceivableDocument = z.infer<typeof receivableDocument>

const instalment = z.object({
  id: positiveInt,
  number: positiveInt,
  /** Due on this day. */
  date: z.string(),
  total: countInt,
  paid: countInt,
})
export type Instalment = z.infer<typeof instalment>

const instalmentPlan = z.object({
  id: positiveInt,
  customer_id: positiveInt,
  /** Null for a debt without an invoice. */
  invoice_id: optionalDocument,
  total: countInt,
  paid: countInt,
  revision,
  installments: z.array(instalment),
  /** Instalments that a new partition leaves as they are, like those already paid. */
  protected_ids: z.array(positiveInt).optional(),
  history_total: countInt,
  history: z.array(
    z.object({
      id: positiveInt,
      actor: z.string(),
      date: z.string(),
      reason: z.string(),
      before: z.array(instalment),
      after: z.array(instalment),
    }),
  ),
})
export type InstalmentPlan = z.infer<typeof instalmentPlan>

const openingDebtDraft = z.object({
  customer_id: positiveInt,
  total: z.int(),
  paid: z.int(),
  revision,
  eligible: z.boolean(),
  blocked_reason: z.string(),
})
export type OpeningDebtDraft = z.infer<typeof openingDebtDraft>

const invoiceScheduleDraft = openingDebtDraft.extend({
  invoice_id: positiveInt,
  plan_id: optionalDocument,
  /** What was collected before there were instalments. */
  historical: z
    .object({
      date: z.string(),
      paid: countInt,
      payment_count: countInt,
      vouchers: z
        .array(
          z.object({
            id: positiveInt,
            number: z.string(),
            date: z.string(),
            amount: positiveInt,
            reversed: z.boolean(),
          }),
        )
        .default([]),
    })
    .nullish(),
})
export type InvoiceScheduleDraft = z.infer<typeof invoiceScheduleDraft>

const MOVEMENT_KINDS = ['voucher', 'invoice_payment', 'debt_payment'] as const
const customerMovement = z.object({
  kind: z.enum(MOVEMENT_KINDS),
  id: positiveInt,
  date: z.string().nullable(),
  description: z.string(),
  document: z.string(),
  amount: z.int(),
  cash: z.int().nullable(),
  debt_change: z.int(),
  advance_change: z.int(),
  invoice_id: optionalDocument,
  plan_id: optionalDocument,
  voucher_id: optionalDocument,
  status: z.string(),
  note: z.string().nullable(),
})
export type CustomerMovement = z.infer<typeof customerMovement>

const accountHistoryRow = customerMovement.extend({
  kind: z.enum([...MOVEMENT_KINDS, 'debt_origin']),
  net_change: z.number(),
  // As they stood at the end of the row's day.
  debt_balance: nullableNumber,
  advance_balance: nullableNumber,
  net_balance: nullableNumber,
})
export type AccountHistoryRow = z.infer<typeof accountHistoryRow>

/** How complete the historical statement is. */
const statementCoverage = z.object({
  complete: z.boolean(),
  missing_origins: z.number(),
  archived_documents: z.number(),
  malformed_sources: z.number(),
  undated_movements: z.number(),
  unplaced_debt: z.number(),
  unplaced_advance: z.number(),
  balance_basis: z.literal('day_end'),
  date_from: z.string().nullable(),
  date_to: z.string().nullable(),
})

const customerListPage = itemsPage(customerRecord).extend({
  as_of: z.string(),
  stats: z.object({ customers: z.number(), debt: z.number(), overdue: z.number(), debtors: z.number() }),
})
export type CustomerListPage = z.infer<typeof customerListPage>

const statementSummary = z.object({
  debt: z.number(),
  advance: z.number(),
  net_due: z.number(),
  unexplained_documents: z.number(),
  unexplained_amount: z.number(),
})

const customerTransactionsPage = itemsPage(customerMovement).extend({
  as_of: z.string(),
  summary: statementSummary,
})
export type CustomerTransactionsPage = z.infer<typeof customerTransactionsPage>

const customerAccountHistory = itemsPage(accountHistoryRow).extend({
  as_of: z.string(),
  summary: statementSummary.extend({
    opening_net: nullableNumber,
    closing_net: nullableNumber,
    debits: z.number(),
    credits: z.number(),
  }),
  coverage: statementCoverage,
})
export type CustomerAccountHistory = z.infer<typeof customerAccountHistory>

const receivablesPage = itemsPage(receivableDocument).extend({
  as_of: z.string(),
  summary: z.object({ total: z.number(), paid: z.number(), remaining: z.number() }),
})
export type ReceivablesPage = z.infer<typeof receivablesPage>

export type CustomerTab = 'all' | 'debt' | 'overdue' | 'settled'
export type CustomerListQuery = { q: string; tab: CustomerTab; page: number; page_size: number }
export type CustomerFields = {
  name: string
  phone: string
  phone2: string
  city: string
  address: string
  notes: string
}
type CustomerSaveCommand = {
  operation: 'create' | 'update'
  idempotency_key: string
  data: CustomerFields
  /** With `revision`, of the record that was edited. */
  id?: number
  revision?: string
}

export type InstalmentPlanRequest = {
  /** The server refuses a change to a newer one. */
  revision: string
  /** How many new instalments. */
  count: number
  /** YYYY-MM-DD */
  first_due_date: string
  interval: 'monthly' | 'weekly'
  reason: string
  // An opening debt says besides how much it is and where it comes from.
  amount?: number
  source_type?: 'opening'
  source_reference?: string
}
export type RescheduleRequest = {
  revision: string
  reason: string
  /** All of the plan's. */
  installments: { id: number; date: string; total: number }[]
}
export type StatementDates = { date_from?: string; date_to?: string }

const BASE = '/api/v1/desktop/customers'

const read = <Data extends z.ZodType>(path: string, data: Data, query?: ApiRequest['query']) =>
  get(`${BASE}${path}`, unwrapSuccessData(data), query)

const history = <Data extends z.ZodType>(id: number, kind: string, page: number, data: Data) =>
  read(`/${id}/history`, data, { kind, page, page_size: 25 })

const planCommand = (path: string, body: { [member: string]: RequestBody | undefined }, key: string) =>
  post(`${BASE}${path}`, unwrapSuccessData(instalmentPlan), { ...body, idempotency_key: key })

const givenDates = ({ date_from, date_to }: StatementDates): StatementDates => ({
  ...(date_from && { date_from }),
  ...(date_to && { date_to }),
})

export const customers = {
  list: (query: CustomerListQuery) => read('', customerListPage, query),
  detail: (id: number) => read(`/${id}`, customerRecord),

  invoices: (id: number, page: number) => history(id, 'invoices', page, itemsPage(customerInvoiceRow)),
  installments: (id: number, page: number) => history(id, 'installments', page, itemsPage(customerInstalmentRow)),
  receivables: (id: number, page: number) => history(id, 'receivables', page, receivablesPage),

  /** What was collected from the customer. */
  transactions: (id: number, page: number, pageSize: number) =>
    read(`/${id}/transactions`, customerTransactionsPage, { page, page_size: pageSize }),
  exportTransactions: (id: number) => read(`/${id}/transactions/export`, csvExport),
  printTransactions: (id: number) => desktopBridge().print.open({ kind: 'customer_transactions', id }),

  /** Debts and payments with the balance of each day. */
  accountHistory: (id: number, page: number, pageSize: number, dates: StatementDates) =>
    read(`/${id}/account-history`, customerAccountHistory, { page, page_size: pageSize, ...givenDates(dates) }),
  exportAccountHistory: (id: number, dates: StatementDates) =>
    read(`/${id}/account-history/export`, csvExport, givenDates(dates)),
  printAccountHistory: (id: number, dates: StatementDates) =>
    desktopBridge().print.open({ kind: 'customer_history', id, ...givenDates(dates) }),

  printStatement: (id: number) => desktopBridge().print.open({ kind: 'customer_statement', id }),

  schedule: (id: number, planId: number) => read(`/${id}/plans/${planId}`, instalmentPlan),
  debtDraft: (id: number) => read(`/${id}/debts`, openingDebtDraft),
  planDraft: (id: number, invoiceId: number) => read(`/${id}/invoices/${invoiceId}/schedule`, invoiceScheduleDraft),

  // The commands. A repeat carries the same key and the same body.
  save(data: CustomerFields, key: string, edited: Pick<CustomerRecord, 'id' | 'revision'> | null) {
    const body: CustomerSaveCommand = {
      operation: edited ? 'update' : 'create',
      idempotency_key: key,
      data: { ...data },
      ...(edited && { id: edited.id, revision: edited.revision }),
    }
    return post(`${BASE}/commands`, unwrapSuccessData(customerRecord), body)
  },

  createDebt: (id: number, body: InstalmentPlanRequest, key: string) => planCommand(`/${id}/debts`, body, key),

  /** Splits an invoice into instalments, or the rest of an existing plan anew. */
  buildPlan: (id: number, sourceId: number, isInvoice: boolean, body: InstalmentPlanRequest, key: string) =>
    planCommand(isInvoice ? `/${id}/invoices/${sourceId}/schedule` : `/${id}/plans/${sourceId}/repartition`, body, key),

  reschedule: (id: number, planId: number, body: RescheduleRequest, key: string) =>
    planCommand(`/${id}/plans/${planId}/schedule`, body, key),

  /** The commands that the host keeps until the server has confirmed them. */
  async savedCommands(): Promise<RecoveryCommandList> {
    return desktopBridge().customerRecovery?.list() ?? { available: false, items: [] }
  },

  /** Re-sends a kept command unchanged; gives the id of its customer. */
  async recoverCommand(key: string): Promise<number> {
    const recovery = desktopBridge().customerRecovery
    if (!recovery) throw new KestavApiError('refused', { message: 'حدّث تطبيق KESTAV لاسترجاع طلبات الحفظ' })
    const { request, response } = await recovery.retry(key)
    const customerId = request.path.endsWith('/commands')
      ? parseApiResponse(response, unwrapSuccessData(customerRecord)).id
      : parseApiResponse(response, unwrapSuccessData(instalmentPlan)).customer_id
    await acknowledgeCustomerCommand(request, response)
    return customerId
  },
}
