import { businessDate } from '../company/time'
import type { Call } from '../http/call'
import { dinars, printPage } from '../output/printPage'
import { shiftDetails } from './cashShifts'
import { compare, snapshot } from './control'
import { loansOf, showLoan } from './loans'
import { showVoucher } from './records'
import { cashFlow, operationalReport, periodOf, trialBalance } from './reports'
import { VOUCHER_STATES, vouchersOf } from './vouchers'

const VOUCHER_KINDS = { receipt: 'سند قبض', payment: 'سند صرف', transfer: 'سند تحويل', settlement: 'سند تسوية' }
const LOAN_KINDS = { borrowed: 'عقد قرض مستلم', lent: 'عقد قرض ممنوح', employee: 'سلفة موظف' }
const LOAN_STATES = { draft: 'مسودة', active: 'فعال', closed: 'مسدد' }

export function printVoucher(call: Call) {
  const voucher = showVoucher(call.company, vouchersOf(call.company).get(call.id()))
  return printPage(call.company, {
    title: `${VOUCHER_KINDS[voucher.kind]} ${voucher.number}`,
    facts: [
      ['التاريخ', voucher.transaction_date],
      ['الحالة', VOUCHER_STATES[voucher.status]],
      ['السبب', voucher.category_label],
      ['الجهة', voucher.party_name],
      ['الحساب', voucher.account_name],
      ['ملاحظات', voucher.notes],
    ],
    totals: [['المبلغ', dinars(voucher.amount)]],
  })
}

export function printLoan(call: Call) {
  const loan = showLoan(call.company, loansOf(call.company).get(call.id()))
  return printPage(call.company, {
    title: `${LOAN_KINDS[loan.direction]} ${loan.number}`,
    facts: [
      ['الجهة', loan.party_name],
      ['تاريخ العقد', loan.starts_on],
      ['الحالة', LOAN_STATES[loan.status]],
      ['أصل المبلغ', dinars(loan.principal)],
      ['الفوائد والرسوم', loan.interest + loan.fees ? dinars(loan.interest + loan.fees) : null],
    ],
    table: {
      columns: ['القسط', 'الاستحقاق', 'القيمة', 'المتبقي'],
      rows: loan.schedule.map((row) => [row.number, row.due_date, row.total, row.remaining]),
    },
    totals: [['المتبقي', dinars(loan.remaining_total)]],
  })
}

export function printShift(call: Call) {
  const shift = shiftDetails(call)
  return printPage(call.company, {
    title: `وردية CS-${shift.id}`,
    facts: [
      ['الصندوق', shift.account_name],
      ['الوردية', shift.name],
      ['فتحها', shift.opened_by],
      ['وقت الافتتاح', shift.opened_at],
      ['النقد عند الافتتاح', dinars(shift.opening_actual)],
      ['فرق الافتتاح', dinars(shift.opening_variance)],
      ['ملاحظة الافتتاح', shift.opening_reason],
      ['أقفلها', shift.closed_by],
      ['وقت الإقفال', shift.closed_at],
      ['النقد المتوقع', shift.expected === null ? null : dinars(shift.expected)],
      ['النقد عند الإقفال', shift.actual === null ? null : dinars(shift.actual)],
      ['ملاحظة الإقفال', shift.reason],
    ],
    totals: [shift.variance === null ? ['الحالة', 'مفتوحة'] : ['فرق الإقفال', dinars(shift.variance)]],
  })
}

export function printSnapshot(call: Call) {
  const { id, name, reason, created_at, created_by, data } = snapshot(call)
  return printPage(call.company, {
    title: `معاينة FC-${id}`,
    facts: [
      ['المعاينة', name],
      ['السبب', reason],
      ['وقت العد', created_at],
      ['عدّها', created_by],
    ],
    table: {
      columns: ['الحساب', 'المسجل', 'المعدود', 'الفرق'],
      rows: data.treasury_counts.map((count) => [count.name, count.registered, count.actual, count.difference]),
    },
    totals: [
      ['الأصول', dinars(data.measured.assets)],
      ['الالتزامات', dinars(data.measured.liabilities)],
      ['صافي الأصول', dinars(data.measured.net_assets)],
    ],
  })
}

export function printComparison(call: Call) {
  const comparison = compare(call)
  return printPage(call.company, {
    title: `مطابقة ${comparison.start.name} و${comparison.end.name}`,
    facts: [
      ['من', comparison.start.created_at],
      ['إلى', comparison.end.created_at],
    ],
    table: {
      columns: ['البند', 'المبلغ'],
      rows: [
        ['تغير صافي الأصول', comparison.net_assets_change],
        ['رأس مال مضاف', comparison.capital],
        ['سحوبات المالك', comparison.owner_drawings],
        ['تسويات افتتاحية', comparison.opening_adjustments],
        ['الربح من صافي الأصول', comparison.derived_profit],
        ['الربح من القيود', comparison.accounting_profit],
      ],
    },
    totals: [['فرق المطابقة', dinars(comparison.difference)]],
  })
}

const ACTIVITIES: Record<string, string> = { operating: 'تشغيلي', investing: 'استثماري', financing: 'تمويلي' }

type LedgerSum = 'debit' | 'credit' | 'revenue' | 'expenses' | 'profit' | 'assets' | 'liabilities' | 'equity'
interface LedgerReport {
  title: string
  types: string[]
  totals: [label: string, sum: LedgerSum][]
}
const LEDGER_REPORTS: Record<string, LedgerReport> = {
  'trial-balance': {
    title: 'ميزان المراجعة',
    types: ['asset', 'liability', 'equity', 'revenue', 'expense'],
    totals: [
      ['مجموع المدين', 'debit'],
      ['مجموع الدائن', 'credit'],
    ],
  },
  'profit-loss': {
    title: 'الأرباح والخسائر',
    types: ['revenue', 'expense'],
    totals: [
      ['الإيرادات', 'revenue'],
      ['المصروفات', 'expenses'],
      ['صافي الربح', 'profit'],
    ],
  },
  'balance-sheet': {
    title: 'الميزانية العمومية',
    types: ['asset', 'liability', 'equity'],
    totals: [
      ['الأصول', 'assets'],
      ['الالتزامات', 'liabilities'],
      ['حقوق الملكية', 'equity'],
      ['صافي الربح', 'profit'],
    ],
  },
}

export function printReport(call: Call) {
  const { company } = call
  const name = call.word('report')
  const period = periodOf(call)
  const facts = [
    ['من', period.from],
    ['إلى', period.to || businessDate(company.now())],
  ] as const
  const ledger = LEDGER_REPORTS[name]
  if (ledger) {
    const { rows, ...sums } = trialBalance(company, period)
    const shown = rows.filter((row) => ledger.types.includes(row.type))
    return printPage(company, {
      title: ledger.title,
      facts,
      table: {
        columns: ['الرمز', 'الحساب', 'مدين', 'دائن', 'الرصيد'],
        rows: shown.map((row) => [row.code, row.name, row.debit, row.credit, row.balance]),
      },
      totals: ledger.totals.map(([label, sum]) => [label, dinars(sums[sum])]),
    })
  }
  if (name === 'cash-flow') {
    const { activities, net } = cashFlow(company, period)
    return printPage(company, {
      title: 'التدفق النقدي',
      facts,
      table: {
        columns: ['النشاط', 'الداخل', 'الخارج', 'الصافي'],
        rows: Object.entries(activities).map(([activity, flow]) => [
          ACTIVITIES[activity] ?? '',
          flow.in,
          flow.out,
          flow.net,
        ]),
      },
      totals: [['الصافي', dinars(net)]],
    })
  }
  const { title, rows, total } = operationalReport(company, name, period)
  return printPage(company, {
    title,
    facts,
    table: {
      columns: ['الجهة', 'المستند', 'التاريخ', 'الحالة', 'المبلغ'],
      rows: rows.map((row) => [row.name, row.reference, row.date, row.status, row.amount]),
    },
    totals: [['الإجمالي', dinars(total)]],
  })
}
