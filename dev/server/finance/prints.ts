import type { Call } from '../http/call'
import { printPage } from '../output/printPage'
import { shiftDetails } from './cashShifts'
import { compare, snapshot } from './control'
import { loansOf, showLoan } from './loans'
import { showVoucher } from './records'
import { cashFlow, operationalReport, periodOf, trialBalance } from './reports'
import { vouchersOf } from './vouchers'

export function printVoucher(call: Call) {
  const voucher = showVoucher(call.company, vouchersOf(call.company).get(call.id()))
  return printPage(call.company, {
    title: `سند ${voucher.number}`,
    facts: [
      ['التاريخ', voucher.transaction_date],
      ['السبب', voucher.category_label],
      ['الجهة', voucher.party_name],
      ['الحساب', voucher.account_name],
      ['ملاحظات', voucher.notes],
    ],
    totals: [['المبلغ', voucher.amount]],
  })
}

export function printLoan(call: Call) {
  const loan = showLoan(call.company, loansOf(call.company).get(call.id()))
  return printPage(call.company, {
    title: `عقد ${loan.number}`,
    facts: [
      ['الجهة', loan.party_name],
      ['تاريخ العقد', loan.starts_on],
    ],
    table: {
      columns: ['القسط', 'الاستحقاق', 'القيمة', 'المتبقي'],
      rows: loan.schedule.map((row) => [row.number, row.due_date, row.total, row.remaining]),
    },
    totals: [['المتبقي', loan.remaining_total]],
  })
}

export function printShift(call: Call) {
  const shift = shiftDetails(call)
  return printPage(call.company, {
    title: `وردية CS-${shift.id}`,
    facts: [
      ['الصندوق', shift.account_name],
      ['فتحها', shift.opened_by],
      ['الافتتاح الفعلي', shift.opening_actual],
      ['الإقفال الفعلي', shift.actual ?? '—'],
      ['فرق الإقفال', shift.variance ?? '—'],
    ],
  })
}

export function printSnapshot(call: Call) {
  const { id, name, reason, data } = snapshot(call)
  return printPage(call.company, {
    title: `معاينة FC-${id}`,
    facts: [
      ['المعاينة', name],
      ['السبب', reason],
    ],
    table: {
      columns: ['الحساب', 'المسجل', 'المعدود', 'الفرق'],
      rows: data.treasury_counts.map((count) => [count.name, count.registered, count.actual, count.difference]),
    },
    totals: [['صافي الأصول', data.measured.net_assets]],
  })
}

export function printComparison(call: Call) {
  const comparison = compare(call)
  return printPage(call.company, {
    title: `مطابقة ${comparison.start.name} و${comparison.end.name}`,
    facts: [
      ['تغير صافي الأصول', comparison.net_assets_change],
      ['الربح من القيود', comparison.accounting_profit],
      ['فرق المطابقة', comparison.difference],
    ],
  })
}

const LEDGER_REPORTS: Record<string, { title: string; types: string[] }> = {
  'trial-balance': { title: 'ميزان المراجعة', types: ['asset', 'liability', 'equity', 'revenue', 'expense'] },
  'profit-loss': { title: 'الأرباح والخسائر', types: ['revenue', 'expense'] },
  'balance-sheet': { title: 'الميزانية العمومية', types: ['asset', 'liability', 'equity'] },
}

export function printReport(call: Call) {
  const { company } = call
  const name = call.word('report')
  const period = periodOf(call)
  const facts = [['الفترة', `${period.from || '…'} — ${period.to || '…'}`]] as const
  const ledger = LEDGER_REPORTS[name]
  if (ledger) {
    const { rows, profit } = trialBalance(company, period)
    const shown = rows.filter((row) => ledger.types.includes(row.type))
    return printPage(company, {
      title: ledger.title,
      facts,
      table: {
        columns: ['الرمز', 'الحساب', 'مدين', 'دائن', 'الرصيد'],
        rows: shown.map((row) => [row.code, row.name, row.debit, row.credit, row.balance]),
      },
      totals: [['صافي الربح', profit]],
    })
  }
  if (name === 'cash-flow') {
    const { activities, net } = cashFlow(company, period)
    return printPage(company, {
      title: 'التدفق النقدي',
      facts,
      table: {
        columns: ['النشاط', 'الداخل', 'الخارج', 'الصافي'],
        rows: Object.entries(activities).map(([activity, flow]) => [activity, flow.in, flow.out, flow.net]),
      },
      totals: [['الصافي', net]],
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
    totals: [['الإجمالي', total]],
  })
}
