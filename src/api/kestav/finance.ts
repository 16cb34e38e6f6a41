import { z } from 'zod'
import type { PrintRequest } from '../../../shared/printing'
import { desktopBridge } from '../bridge'
import { KestavApiError } from '../errors'
import { readUpload } from '../readUpload'
import { type ApiRequest, submitApiForm } from '../request'
import { get } from './calls'
import { type FinanceFields, sendFinanceCommand } from './financeCommand'
import { csvExport, fileContent, freeRecord, nullableNumber, optionalList, unwrapSuccessData } from './schemas'

// Ids and amounts of this group need not be whole numbers.
const namedRef = z.object({ id: z.number(), name: z.string() })
export type NamedRef = z.infer<typeof namedRef>

const financeAuditEntry = z.object({
  action: z.string(),
  at: z.string(),
  /** The user's id. */
  created_by: z.number(),
  details: freeRecord,
})

const financeAttachment = z.object({ id: z.number(), filename: z.string() })
export type FinanceAttachment = z.infer<typeof financeAttachment>

const treasuryAccount = z.object({
  id: z.number(),
  name: z.string(),
  /** "cash", "bank" or "wallet". */
  type: z.string(),
  /** Null: shared by all branches. */
  branch_id: nullableNumber,
  balance: z.number(),
})
export type TreasuryAccount = z.infer<typeof treasuryAccount>

const financeVoucher = z.object({
  /** Below 0 for a draft that only this device holds so far; its status is "local_pending". */
  id: z.number(),
  number: z.string(),
  kind: z.string(),
  category: z.string(),
  category_label: z.string(),
  party_type: z.string(),
  party_id: nullableNumber,
  party_name: z.string(),
  amount: z.number(),
  account_name: z.string(),
  treasury_account_id: nullableNumber,
  target_account_id: nullableNumber,
  branch_id: z.number(),
  transaction_date: z.string(),
  status: z.string(),
  version: z.number(),
  notes: z.string(),
  source_type: z.string().nullable(),
  source_id: nullableNumber,
  reversal_id: nullableNumber,
  /** The documents that it paid, with what was due on each before and after. */
  allocations: z
    .array(z.object({ type: z.string(), id: z.number(), amount: z.number(), before: z.number(), after: z.number() }))
    .optional(),
  audit: z.array(financeAuditEntry).optional(),
  attachments: z.array(financeAttachment).optional(),
  journal: z
    .array(z.object({ id: z.number(), number: z.string(), debit: z.string(), credit: z.string(), amount: z.number() }))
    .optional(),
  /** To fill the form again when the voucher is corrected. */
  payload: freeRecord.optional(),
})
export type FinanceVoucher = z.infer<typeof financeVoucher>

const instalmentParts = {
  number: z.number(),
  due_date: z.string(),
  principal: z.number(),
  interest: z.number(),
  fees: z.number(),
}

const loanContract = z.object({
  id: z.number(),
  number: z.string(),
  /** "borrowed" by the company, "lent" by it, or an advance to an "employee". */
  direction: z.string(),
  party_name: z.string(),
  branch_id: z.number(),
  principal: z.number(),
  interest: z.number(),
  fees: z.number(),
  upfront_fee: z.number(),
  received_amount: z.number(),
  remaining_principal: z.number(),
  remaining_interest: z.number(),
  remaining_fees: z.number(),
  remaining_total: z.number(),
  /** In per cent. */
  progress: z.number(),
  instalments: z.number(),
  next_due: z.string().nullable(),
  next_amount: z.number(),
  overdue: z.number(),
  treasury_account_id: z.number(),
  first_due: z.string(),
  starts_on: z.string(),
  status: z.string(),
  version: z.number(),
  notes: z.string(),
  schedule: z
    .array(z.object({ ...instalmentParts, total: z.number(), remaining: z.number(), status: z.string() }))
    .optional(),
  salary_deductions: z.array(z.object({ payroll_item_id: z.number(), amount: z.number() })).optional(),
  payments: z
    .array(
      z.object({
        voucher_id: z.number(),
        principal: z.number(),
        interest: z.number(),
        fees: z.number(),
        status: z.string(),
        date: z.string(),
      }),
    )
    .optional(),
  audit: z.array(financeAuditEntry).optional(),
  attachments: z.array(financeAttachment).optional(),
  past_schedules: z.array(z.number()).optional(),
  pending_vouchers: z
    .array(z.object({ id: z.number(), number: z.string(), category: z.string(), amount: z.number() }))
    .optional(),
  schedule_history: z.array(z.object({ version: z.number(), rows: z.array(z.object(instalmentParts)) })).optional(),
})
export type LoanContract = z.infer<typeof loanContract>

const financePolicy = z.record(z.string(), z.union([z.boolean(), z.number()]))

/** What no screen reads may be anything, or missing. */
const unread = z.unknown().optional()

const financeMeta = z.object({
  financial_control_available: z.boolean().optional(),
  cash_shifts_available: z.boolean().optional(),
  /** By finance permission, such as "finance.approve". */
  capabilities: z.record(z.string(), z.boolean()),
  policy: financePolicy,
  categories: z.array(
    z.object({
      id: z.string(),
      label: z.string(),
      kind: z.string(),
      party_type: z.string(),
      activity: z.string(),
      help: z.string(),
    }),
  ),
  accounts: z.array(treasuryAccount),
  branches: z.array(namedRef),
  asset_categories: z.array(namedRef),
  expenses: unread,
})
export type FinanceMeta = z.infer<typeof financeMeta>
export type VoucherCategory = FinanceMeta['categories'][number]

const financePage = <Item extends z.ZodType>(item: Item) =>
  z.object({
    items: z.array(item),
    total: z.number(),
    page: z.number(),
    page_size: z.number(),
    stats: z.record(z.string(), z.number()),
  })
const voucherPage = financePage(financeVoucher)
const loanPage = financePage(loanContract)
export type VoucherPage = z.infer<typeof voucherPage>
export type LoanPage = z.infer<typeof loanPage>

const financeParty = z.object({
  name: z.string().optional(),
  movements: z.array(financeVoucher).optional(),
  /** The party's advance that no document has used up yet. */
  credit: z.number(),
  debt: z.number(),
  /** Documents to which a payment may go. */
  invoices: z.array(z.object({ id: z.number(), number: z.string(), remaining: z.number(), type: z.string() })),
})
export type FinanceParty = z.infer<typeof financeParty>

const trialBalance = z.object({
  rows: z.array(
    z.object({
      id: z.number(),
      code: z.string(),
      name: z.string(),
      type: z.string(),
      debit: z.number(),
      credit: z.number(),
      balance: z.number(),
    }),
  ),
  debit: z.number(),
  credit: z.number(),
  profit: z.number(),
  assets: z.number(),
  liabilities: z.number(),
  equity: z.number(),
  revenue: z.number(),
  expenses: z.number(),
  balanced: z.boolean(),
  opening_migration_complete: z.boolean(),
})
export type TrialBalance = z.infer<typeof trialBalance>

const journalPage = z.object({
  total: z.number(),
  rows: z.array(
    z.object({
      id: z.number(),
      number: z.string(),
      date: z.string(),
      description: z.string(),
      /** Names of the accounts. */
      debit: z.string(),
      credit: z.string(),
      amount: z.number(),
    }),
  ),
})
export type JournalPage = z.infer<typeof journalPage>

const ledgerMovement = z.object({ key: z.string(), date: z.string(), amount: z.number(), note: z.string() })

const accountLedger = z.object({
  id: z.number(),
  name: z.string(),
  balance: z.number(),
  movements: z.array(ledgerMovement.extend({ balance_after: z.number() })),
})

const cashFlowReport = z.object({
  activities: z.record(z.string(), z.object({ in: z.number(), out: z.number(), net: z.number() })),
  net: z.number(),
})
export type CashFlowReport = z.infer<typeof cashFlowReport>

const operationalReport = z.object({
  rows: z.array(
    z.object({
      id: z.string(),
      name: z.string(),
      reference: z.string(),
      date: z.string(),
      /** In days. */
      age: z.number(),
      amount: z.number(),
      status: z.string(),
      source_type: z.string(),
      source_id: nullableNumber,
    }),
  ),
  total: z.number(),
  title: z.string(),
  as_of: z.string(),
  note: z.string(),
})
export type OperationalReport = z.infer<typeof operationalReport>
export type OperationalReportName =
  'customer-aging' | 'supplier-aging' | 'instalments' | 'employee-advances' | 'reconciliation-differences'

const financeSettings = z.object({
  policy: financePolicy,
  mappings: z.array(z.object({ key: z.string(), account_id: z.number(), name: z.string(), type: z.string() })),
  chart: z.array(z.object({ id: z.number(), name: z.string(), code: z.string(), type: z.string() })),
})
export type FinanceSettings = z.infer<typeof financeSettings>

const openingBalanceMigration = z.object({
  /** Sent back when it is applied. */
  hash: z.string(),
  issues: z.array(z.string()).optional(),
  complete: z.boolean(),
  debt_upgrade_required: z.boolean().default(false),
  rows: z.array(
    z.object({
      key: z.string(),
      name: z.string(),
      current: z.number(),
      target: z.number(),
      difference: z.number(),
    }),
  ),
})
export type OpeningBalanceMigration = z.infer<typeof openingBalanceMigration>

const reconciliationStatement = z.object({
  id: z.number(),
  treasury_account_id: z.number(),
  starts_on: z.string(),
  ends_on: z.string(),
  /** Movements of the account that no statement line is matched to yet. */
  candidates: optionalList(ledgerMovement),
  difference: z.number(),
  status: z.string(),
  lines: z.array(
    z.object({
      id: z.number(),
      date: z.string(),
      amount: z.number(),
      reference: z.string(),
      ledger_key: z.string().nullable(),
    }),
  ),
})
export type ReconciliationStatement = z.infer<typeof reconciliationStatement>

const financeNotice = z.object({
  type: z.string(),
  source_type: z.string(),
  source_id: z.number(),
  title: z.string(),
  amount: z.number(),
  date: z.string().optional(),
})
export type FinanceNotice = z.infer<typeof financeNotice>

const items = <Item extends z.ZodType>(item: Item) => z.object({ items: z.array(item) })

/** Sent as it is: an empty text means "all". */
type FinanceQuery = NonNullable<ApiRequest['query']>
type FinancePrintKind = 'finance_voucher' | 'finance_loan' | 'finance_cash_shift'
type FinanceReportName = Extract<PrintRequest, { kind: 'finance_report' }>['report']

const ATTACHMENT_TYPES = ['application/pdf', 'image/png', 'image/jpeg'] as const
const MAX_ATTACHMENT_BYTES = 8 * 1024 * 1024

const read = <Data extends z.ZodType>(path: string, data: Data, query?: FinanceQuery) =>
  get(`/api/finance/${path}`, unwrapSuccessData(data), query)

export const finance = {
  exportVouchers: (query: FinanceQuery) => read('vouchers/export/content', csvExport, query),

  /** Empty dates print the report without them. */
  printReport: (report: FinanceReportName, dateFrom: string, dateTo: string) =>
    desktopBridge().print.open({
      kind: 'finance_report',
      report,
      ...(dateFrom && { date_from: dateFrom }),
      ...(dateTo && { date_to: dateTo }),
    }),

  cashFlow: (query: FinanceQuery) => read('reports/cash-flow', cashFlowReport, query),

  operationalReport: (report: OperationalReportName, query: FinanceQuery) =>
    read(`reports/${report}`, operationalReport, query),

  async upload(kind: 'voucher' | 'loan', id: number, file: File) {
    if (!ATTACHMENT_TYPES.some((type) => type === file.type) || file.size > MAX_ATTACHMENT_BYTES)
      throw new KestavApiError('refused', { message: 'اختر PDF أو PNG أو JPEG بحجم لا يتجاوز 8 ميغابايت' })
    return submitApiForm(
      {
        path: `/api/finance/attachments/${kind}/${id}`,
        fields: [],
        file: { field: 'file', ...(await readUpload(file)) },
      },
      unwrapSuccessData(financeAttachment),
    )
  },

  attachment: (id: number) => read(`attachments/${id}/content`, fileContent),

  meta: () => read('meta', financeMeta),

  vouchers: (query: FinanceQuery) => read('vouchers', voucherPage, query),
  loans: (query: FinanceQuery) => read('loans', loanPage, query),
  voucher: (id: number) => read(`vouchers/${id}`, financeVoucher),
  loan: (id: number) => read(`loans/${id}`, loanContract),

  parties: (type: string, search = '') => read('parties', items(namedRef), { type, q: search }),
  party: (type: string, id: number) => read(`parties/${type}/${id}`, financeParty),

  // A command keeps its key for a repeat; without one every call is a new command.
  voucherCommand: (operation: string, fields: FinanceFields, key: string = crypto.randomUUID()) =>
    sendFinanceCommand(operation, fields, key, financeVoucher),
  loanCommand: (operation: string, fields: FinanceFields, key: string = crypto.randomUUID()) =>
    sendFinanceCommand(operation, fields, key, loanContract),
  command: (operation: string, fields: FinanceFields, key: string = crypto.randomUUID()) =>
    sendFinanceCommand(operation, fields, key, unread),

  trial: (query: FinanceQuery) => read('reports/trial-balance', trialBalance, query),
  journal: (query: FinanceQuery) => read('journal', journalPage, query),
  ledger: (accountId: number) => read(`accounts/${accountId}/ledger`, accountLedger),
  settings: () => read('settings', financeSettings),
  migration: () => read('migration/preview', openingBalanceMigration),
  reconciliations: () => read('reconciliations', items(reconciliationStatement)),
  notices: () => read('notifications', items(financeNotice)),

  print: (kind: FinancePrintKind, id: number) => desktopBridge().print.open({ kind, id }),
}
