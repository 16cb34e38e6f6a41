/*
 * Fetches the reports: what the user may open, a dashboard with a short summary per section, and
 * the full reply of one section at a time. Filters and view options are turned into query keys by
 * filterQuery and viewQuery, which the section call and the export share, so both ask for the same
 * data. The schemas are built from a few small money and id types, and the section schemas are
 * kept in one record from which the result types are derived. Exports go through the desktop
 * bridge, and single records open as pages on the server.
 */
import { z } from 'zod'
import {
  REPORT_SECTIONS,
  type ReportExportRequest,
  type ReportQuery,
  type ReportSection,
  reportQuerySchema,
} from '../../../shared/reports'
import { desktopBridge } from '../bridge'
import { openServerPage } from '../serverPage'
import { get } from './calls'
import { namedRecord, nullableNumber, successEnvelope } from './schemas'

/**
 * Read from the shared query schema, so the choices offered here cannot drift from what that
 * schema accepts.
 */
export const REPORT_PERIODS = reportQuerySchema.shape.period.options
export type ReportPeriod = ReportQuery['period']

/** Whole dinars: a broken amount fails the reply. */
const money = z.int()
/**
 * Null is a legal answer, but the key must be there: a reply that leaves it out fails. Readers
 * must show null as "no figure" and not as 0.
 */
const moneyOrNull = money.nullable()
const percent = nullableNumber
const idOrNull = z.int().nullable()
const textOrNull = z.string().nullable()

/**
 * The filter as the server reports it back. The period is any text here, not one of
 * REPORT_PERIODS, so an unfamiliar value does not fail the reply.
 */
const reportFilterEcho = z.object({
  period: z.string(),
  date_from: z.string(),
  date_to: z.string(),
  branch_id: idOrNull,
  employee_id: idOrNull,
})

/**
 * Part of every section that has pages; profit, employees, cashflow and equity come whole and do
 * without it.
 */
const pagination = z.object({ page: z.int(), page_size: z.int(), total: z.int(), total_pages: z.int() })
export type ReportPagination = z.infer<typeof pagination>

/**
 * Also serves as the top category in the expenses summary, so a change here reaches the dashboard
 * as well as the breakdowns.
 */
const breakdownRow = z.object({ key: z.string(), label: z.string(), count: z.int(), amount: money })
export type BreakdownRow = z.infer<typeof breakdownRow>
const breakdown = z.object({ by: z.string(), rows: z.array(breakdownRow) })

/**
 * Like a breakdown row without the count. It carries the lines of the debt ages, the cash flows
 * and the equity position.
 */
const amountLine = z.object({ key: z.string(), label: z.string(), amount: money })
export type AmountLine = z.infer<typeof amountLine>

/**
 * The keys of sections are free text, so a section the server does not mention reads as undefined
 * and not as false.
 */
const reportsMeta = successEnvelope({
  company: z.string(),
  /** Section → the user may open it. */
  sections: z.record(z.string(), z.boolean()),
  can_export: z.boolean(),
  can_pick_branch: z.boolean(),
  branches: z.array(namedRecord),
  employees: z.array(namedRecord),
})
export type ReportsMeta = z.infer<typeof reportsMeta>

/**
 * Both key and section are closed lists: one figure with an unknown key makes the whole dashboard
 * fail. Value and previous may be null, each on its own.
 */
const reportKpi = z.object({
  key: z.enum(['sales', 'net_profit', 'expenses', 'cash', 'receivables', 'inventory']),
  label: z.string(),
  value: moneyOrNull,
  previous: moneyOrNull,
  change_pct: percent,
  tone: z.enum(['good', 'bad', 'neutral']),
  /** The section that explains it. */
  section: z.enum(REPORT_SECTIONS),
})
export type ReportKpi = z.infer<typeof reportKpi>

/**
 * The short form of the sections for the dashboard. There is no entry for equity. The invoices
 * entry is extended further down for the full invoices section, so a field added to it becomes
 * required in both replies.
 */
const summaries = {
  sales: z.object({ gross: money, net: money, invoices: z.int(), average: money, change_pct: percent }),
  profit: z.object({ revenue: money, cogs: money, expenses: money, net_profit: money }),
  expenses: z.object({
    total: money,
    count: z.int(),
    top_category: breakdownRow.nullable(),
    change_pct: percent,
  }),
  cash: z.object({ cash_in: money, cash_out: money, balance: money, transfers: money }),
  customers: z.object({
    credit_sales: money,
    collections: moneyOrNull,
    receivables: money,
    top_debtors: z.array(z.object({ name: z.string(), amount: money, customer_id: idOrNull })),
  }),
  purchases: z.object({
    total: money,
    supplier_payments: moneyOrNull,
    supplier_debts: money,
    top_suppliers: z.array(z.object({ name: z.string(), amount: money, supplier_id: idOrNull, count: z.int() })),
  }),
  inventory: z.object({
    quantity: z.int(),
    value: money,
    low_stock: z.int(),
    stagnant: z.int(),
    best_seller: z.looseObject({ name: z.string(), quantity: z.int() }).nullable(),
  }),
  invoices: z.object({
    paid: z.int(),
    partial: z.int(),
    credit: z.int(),
    cancelled: z.int(),
    returned: z.int(),
    total: z.int(),
    amount: money,
  }),
  employees: z.object({
    top: z.array(z.looseObject({ employee_id: idOrNull, name: z.string(), sales: money, collections: money })),
  }),
  cashflow: z.object({ inflow: money, outflow: money, net: money }),
}

/**
 * Start and end as exactly two texts; a list of one or three fails.
 */
const range = z.tuple([z.string(), z.string()])
/**
 * The summaries are partial: a section that is missing from the reply stays undefined, so check
 * for it before reading its figures. One that is present must be complete, or the whole dashboard
 * fails.
 */
const dashboardReport = successEnvelope({
  filters: reportFilterEcho,
  comparison_range: z.object({ previous: range, last_year: range }),
  /** Section → shown. */
  allowed: z.record(z.string(), z.boolean()),
  /** An employee filter narrows the figures that belong to somebody. */
  employee_scoped: z.boolean(),
  kpis: z.array(reportKpi),
  comparison: z.array(
    z.object({ key: z.string(), label: z.string(), current: money, previous: money, last_year: money }),
  ),
  sales_series: z.array(z.object({ key: z.string(), amount: money })),
  sections: z.object(summaries).partial(),
})
export type DashboardReport = z.infer<typeof dashboardReport>

/**
 * Shared by the sales and the invoices sections, so both tables can show the same row.
 */
const reportInvoiceRow = z.object({
  id: z.int(),
  date: textOrNull,
  customer_id: idOrNull,
  customer: z.string(),
  employee_id: idOrNull,
  employee: z.string(),
  branch: z.string(),
  gross: money,
  discount: money,
  total: money,
  paid: money,
  remaining: money,
  sale_type: z.string(),
  status: z.string(),
  state: z.string(),
})
export type ReportInvoiceRow = z.infer<typeof reportInvoiceRow>

/**
 * The profit section uses it twice, for the chosen period and the one before. inventory_losses
 * reads as 0 when the reply has no such key, but null there still fails.
 */
const profitStatement = z.object({
  gross_revenue: money,
  returns: money,
  discounts: money,
  net_revenue: money,
  cogs: money,
  gross_profit: money,
  operating_expenses: money,
  depreciation: money,
  savings_fees: money,
  other_expenses: money,
  inventory_losses: money.default(0),
  net_profit: money,
})
export type ProfitStatement = z.infer<typeof profitStatement>

/**
 * One of two row shapes in the customers section. Nothing in the types ties the tab to the shape,
 * so tell them apart by a key: invoice_id exists here and not in customerRow. Because each shape
 * requires keys that the other lacks, the order in the union does not matter for a reply that
 * holds only the keys of its own shape.
 */
const debtRow = z.object({
  invoice_id: z.int(),
  customer_id: idOrNull,
  customer: z.string(),
  phone: z.string(),
  total: money,
  paid: money,
  remaining: money,
  due_date: z.string(),
  days_overdue: z.int(),
  bucket: z.string(),
})
/**
 * One row per customer, with the debt as a sum, where debtRow describes a single invoice. The
 * customer_id may be null, so it cannot serve as a unique key for a table.
 */
const customerRow = z.object({
  customer_id: idOrNull,
  name: z.string(),
  phone: z.string(),
  orders: z.int(),
  purchases: money,
  paid: money,
  debt: money,
  last_purchase: textOrNull,
})
/**
 * The invoice shape of the purchases section, recognised by its purchase_id. The supplier may be
 * unknown here, so supplier_id can be null.
 */
const purchaseRow = z.object({
  purchase_id: z.int(),
  invoice_no: z.string(),
  date: textOrNull,
  supplier_id: idOrNull,
  supplier: z.string(),
  amount: money,
  paid: money,
  remaining: money,
  status: z.string(),
})
/**
 * The supplier shape of the same rows. Here supplier_id is required, as the row is about that
 * supplier, and invoices is a count and not a list.
 */
const supplierRow = z.object({
  supplier_id: z.int(),
  name: z.string(),
  phone: z.string(),
  purchases: money,
  invoices: z.int(),
  total_paid: money,
  balance: money,
  last_purchase: textOrNull,
})

/**
 * Adds the echoed filter and the success envelope to the fields of a section. Being generic, it
 * keeps the exact type of those fields; a plain record type would lose it, and SectionReports with
 * it.
 */
const sectionEnvelope = <Fields extends z.core.$ZodLooseShape>(fields: Fields) =>
  successEnvelope({ filters: reportFilterEcho, ...fields })

/**
 * One schema for each section, looked up by its name. The satisfies clause makes a forgotten or
 * misspelt section a type error without widening the entries, which SectionReports needs to derive
 * the reply of each one.
 */
const sections = {
  sales: sectionEnvelope({
    metrics: z.object({
      gross: money,
      net: money,
      invoices: z.int(),
      items: z.int(),
      average: money,
      discounts: money,
      returns: money,
      returns_count: z.int(),
      cogs: moneyOrNull,
      gross_profit: moneyOrNull,
      change_pct: percent,
    }),
    breakdown,
    rows: z.array(reportInvoiceRow),
    pagination,
  }),
  profit: sectionEnvelope({
    statement: profitStatement,
    /** The period before. */
    previous: profitStatement,
    margins: z.object({ gross_margin_pct: percent, net_margin_pct: percent }),
    change_pct: z.object({ net_revenue: percent, gross_profit: percent, net_profit: percent }),
    trend: z.array(z.object({ key: z.string(), revenue: money, net_profit: money })),
  }),
  expenses: sectionEnvelope({
    metrics: z.object({ total: money, count: z.int(), change_pct: percent }),
    breakdown,
    rows: z.array(
      z.object({
        id: z.int(),
        date: textOrNull,
        category: z.string(),
        description: z.string(),
        amount: money,
        employee: z.string(),
        branch: z.string(),
        account: z.string(),
        payment_method: z.string(),
      }),
    ),
    pagination,
  }),
  cash: sectionEnvelope({
    metrics: z.object({ cash_in: money, cash_out: money, opening: money, closing: money, transfers: money }),
    accounts: z.array(
      z.looseObject({
        id: z.int(),
        name: z.string(),
        type: textOrNull,
        is_cash: z.boolean(),
        opening: money,
        cash_in: money,
        cash_out: money,
        closing: money,
        last_movement: textOrNull,
      }),
    ),
    rows: z.array(
      z.object({
        date: z.string(),
        account: z.string(),
        type: z.string(),
        reason: z.string(),
        reference: z.string(),
        invoice_id: z.int().nullish(),
        description: z.string(),
        cash_in: money,
        cash_out: money,
        balance: z.number().nullish(),
        is_transfer: z.boolean(),
      }),
    ),
    pagination,
    transfers: z.array(
      z.object({ id: z.int(), date: textOrNull, from: z.string(), to: z.string(), amount: money, note: z.string() }),
    ),
  }),
  customers: sectionEnvelope({
    tab: z.enum(['customers', 'debts']),
    metrics: z.object({
      credit_sales: money,
      collections: moneyOrNull,
      receivables: money,
      due_today: money,
      overdue: money,
      not_due: money,
      open_invoices: z.int(),
    }),
    aging: z.array(amountLine),
    rows: z.array(z.union([debtRow, customerRow])),
    pagination,
  }),
  purchases: sectionEnvelope({
    tab: z.enum(['purchases', 'suppliers', 'debts']),
    metrics: z.object({
      count: z.int(),
      amount: money,
      paid: money,
      remaining: money,
      quantity: z.int(),
      supplier_debts: money,
    }),
    by_supplier: z.array(z.object({ supplier_id: idOrNull, name: z.string(), count: z.int(), amount: money })),
    rows: z.array(z.union([purchaseRow, supplierRow])),
    pagination,
  }),
  inventory: sectionEnvelope({
    tab: z.enum(['stock', 'low', 'stagnant', 'movements']),
    metrics: z.object({
      quantity: z.int(),
      value: money,
      low_stock: z.int(),
      stagnant: z.int(),
      stagnant_value: money,
      /** Days without a sale → products. */
      stagnant_buckets: z.record(z.string(), z.object({ count: z.int(), value: money })),
      movement_types: z.array(z.object({ type: z.string(), quantity: z.int() })).optional(),
    }),
    best_sellers: z.array(z.object({ product_id: idOrNull, name: z.string(), quantity: z.int(), revenue: money })),
    /** Their fields depend on the tab. */
    rows: z.array(z.record(z.string(), z.union([z.string(), z.number(), z.null()]))),
    pagination,
  }),
  invoices: sectionEnvelope({
    state: z.string(),
    metrics: summaries.invoices.extend({ outstanding: money }),
    rows: z.array(reportInvoiceRow),
    pagination,
  }),
  employees: sectionEnvelope({
    sort: z.string(),
    show_profit: z.boolean(),
    rows: z.array(
      z.object({
        employee_id: idOrNull,
        name: z.string(),
        orders: z.int(),
        sales: money,
        average: money,
        collections: money,
        discounts: money,
        returns: money,
        profit: moneyOrNull,
        commission: money,
      }),
    ),
    totals: z.record(z.string(), money),
  }),
  cashflow: sectionEnvelope({
    flow: z.object({
      opening: money,
      inflow: money,
      outflow: money,
      net: money,
      net_transfers: money,
      closing: money,
      inflows: z.array(amountLine),
      outflows: z.array(amountLine),
    }),
    grain: z.string(),
    series: z.array(z.object({ key: z.string(), inflow: money, outflow: money, net: money })),
  }),
  equity: sectionEnvelope({
    position: z.object({
      assets: z.array(amountLine),
      liabilities: z.array(amountLine),
      total_assets: money,
      total_liabilities: money,
      equity: money,
      balanced: z.boolean(),
      note: z.string(),
    }),
    profit: z.object({
      net_revenue: money,
      cogs: money,
      gross_profit: money,
      operating_expenses: money,
      other_expenses: money,
      net_profit: money,
    }),
    /** How the profit became the change in cash. */
    bridge: z.array(amountLine),
    cash: z.object({ opening: money, net_change: money, closing: money }),
    went_to: z.record(z.string(), money),
    summary: z.array(z.string()),
  }),
} satisfies Record<ReportSection, z.ZodType>

/** The reply of each section. */
export type SectionReports = { [section in ReportSection]: z.infer<(typeof sections)[section]> }

/**
 * The two dates are required even for a named period, so a form can keep them while the user
 * switches between periods; filterQuery decides whether they are sent.
 */
export type ReportFilter = {
  period: ReportPeriod
  /** YYYY-MM-DD; they count for the period "custom" only. */
  dateFrom: string
  dateTo: string
  /**
   * Missing or 0 means no narrowing by branch. The employee below follows the same rule.
   */
  branchId?: number
  employeeId?: number
}

/** What a section shows and how. */
export type ReportOptions = {
  /**
   * The sections share this one type, and nothing here checks that an option suits the section it
   * is sent to.
   */
  tab?: string
  state?: string
  by?: string
  sort?: string
  grain?: string
  search?: string
  /**
   * Used by the section call only; an export ignores both paging fields.
   */
  page?: number
  pageSize?: number
}

/**
 * Spreading false, 0 or undefined adds no key, so whatever is unset disappears from the query. The
 * period this_month with two dates and branch 0 gives just the period; custom with employee 3
 * gives the period, both dates and employee_id 3.
 */
const filterQuery = ({ period, dateFrom, dateTo, branchId, employeeId }: ReportFilter) => ({
  period,
  ...(period === 'custom' && { date_from: dateFrom, date_to: dateTo }),
  ...(branchId && { branch_id: branchId }),
  ...(employeeId && { employee_id: employeeId }),
})

/**
 * Names the six options one by one, so page and pageSize cannot slip through; section adds those
 * itself and an export goes without. Empty texts are dropped: by "" with search "x" gives only the
 * search.
 */
const viewQuery = ({ tab, state, by, sort, grain, search }: ReportOptions) =>
  Object.fromEntries(Object.entries({ tab, state, by, sort, grain, search }).filter(([, value]) => value))

/**
 * One minute, for the dashboard and the sections. The meta call does not use it and keeps the
 * default of get.
 */
const REPORTS_TIMEOUT_MS = 60_000

export const reports = {
  meta: () => get('/reports/api/v2/meta', reportsMeta),

  // The grain is sent as given, even if empty, because it does not pass through viewQuery.
  dashboard: (filter: ReportFilter, grain: string) =>
    get(
      '/reports/api/v2/dashboard',
      dashboardReport,
      { ...filterQuery(filter), grain },
      { timeoutMs: REPORTS_TIMEOUT_MS },
    ),

  // The cast is needed because TypeScript cannot link a lookup by a generic key to the matching
  // entry of SectionReports. It holds as long as that type is derived from sections; a reply type
  // written by hand would no longer be checked against the schema. A page or page size of 0 is not
  // sent.
  section: <Section extends ReportSection>(section: Section, filter: ReportFilter, options: ReportOptions = {}) =>
    get(
      `/reports/api/v2/section/${section}`,
      sections[section] as unknown as z.ZodType<SectionReports[Section]>,
      {
        ...filterQuery(filter),
        ...viewQuery(options),
        page: options.page || undefined,
        page_size: options.pageSize || undefined,
      },
      { timeoutMs: REPORTS_TIMEOUT_MS },
    ),

  // Takes the same filter and options as section, so the file follows the tab, search and sorting
  // on the screen, but without a page. No reply schema is applied here, as the request goes to the
  // bridge and not through get.
  export: (
    section: ReportSection,
    format: ReportExportRequest['format'],
    title: string,
    filter: ReportFilter,
    options: ReportOptions = {},
  ) =>
    desktopBridge().reports.export({
      section,
      format,
      title,
      query: { ...filterQuery(filter), ...viewQuery(options) },
    }),
}

/**
 * The id is appended directly, so each path must end with a slash: an invoice with id 12 opens
 * /orders/12. The keys also define ReportRecordKind, so a new kind needs just an entry here.
 */
const RECORD_PAGES = {
  invoice: '/orders/',
  customer: '/customers/orders/',
  supplier: '/suppliers/',
  product: '/inventory/report/',
  employee: '/employees/view-orders/',
} as const
export type ReportRecordKind = keyof typeof RECORD_PAGES

/** Records have their pages on the server. */
export const openReportRecord = (kind: ReportRecordKind, id: number) => openServerPage(`${RECORD_PAGES[kind]}${id}`)
