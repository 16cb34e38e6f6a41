import type { Call } from '../http/call'
import { forbidden, notFound } from '../http/refusal'
import { type PrintedDocument, type PrintedTable, printPage } from '../output/printPage'
import { spreadsheet } from '../output/spreadsheet'
import { listRows } from './lists'
import { employeeRecord, filtered } from './people'
import { fileOf, ownPerson, personOf, visiblePeople } from './records'
import { statementOf } from './statement'

const TITLES: Record<string, string> = {
  employees: 'الموظفون',
  attendance: 'الحضور والدوام',
  payroll: 'الرواتب',
  advances: 'السلف',
  commissions: 'العمولات',
  leave: 'الإجازات',
  resources: 'السجلات الوظيفية',
}

/** Header and field of each column of a work list. */
const COLUMNS: Record<string, Record<string, string>> = {
  attendance: { التاريخ: 'date', الحضور: 'check_in', الانصراف: 'check_out', 'دقائق التأخير': 'late_minutes' },
  payroll: { الإجمالي: 'gross', الاستقطاعات: 'deductions', الصافي: 'net', المصروف: 'paid', المتبقي: 'remaining' },
  advances: { السلفة: 'amount', المسدد: 'repaid', المتبقي: 'remaining', الأقساط: 'instalments' },
  commissions: { الفاتورة: 'invoice_id', العمولة: 'amount', المصروف: 'paid', المتبقي: 'remaining' },
  leave: { الإجازة: 'type', من: 'starts', إلى: 'ends', الأيام: 'days' },
  resources: { 'نوع السجل': 'kind', التاريخ: 'date' },
}

const cell = (value: unknown) => (typeof value === 'number' ? value : String(value ?? ''))

function employees(call: Call): PrintedTable {
  return {
    columns: ['الرقم', 'الموظف', 'القسم', 'الوظيفة', 'الهاتف', 'الفرع', 'تاريخ التعيين'],
    rows: filtered(call, visiblePeople(call)).map((person) => {
      const { code, name, department, job_title, phone, branch, joined_on } = employeeRecord(call, person)
      return [code, name, department, job_title, phone, branch, joined_on]
    }),
  }
}

function statement(call: Call): PrintedDocument & { table: PrintedTable } {
  const { company, query } = call
  const person = personOf(call, query.number('person_id'), 'hr.payroll.view')
  const found = statementOf(company, person, query.text('date_from'), query.text('date_to'))
  return {
    title: `كشف الحساب المالي — ${person.name}`,
    facts: [
      ['الرقم الوظيفي', person.code],
      ['رصيد أول الفترة', found.opening],
      ['ذمم السلف', found.advance_remaining],
    ],
    table: {
      columns: ['التاريخ', 'العملية', 'المستحق', 'المدفوع', 'التسويات', 'الرصيد'],
      rows: found.rows.map((row) => [row.date.slice(0, 10), row.label, row.due, row.paid, row.adjustment, row.balance]),
    },
    totals: [['مستحقات الموظف', found.balance]],
  }
}

const SETTLEMENT: Record<string, string> = {
  approved_salary_due: 'رواتب سابقة معتمدة لم تُصرف',
  advance_remaining: 'سلف متبقية',
  commission_due: 'عمولات معتمدة متبقية',
  commission_pending: 'عمولات تحتاج مراجعة',
}

function settlement(call: Call): PrintedDocument & { table: PrintedTable } {
  const person = personOf(call, call.query.number('person_id'), 'hr.payroll.view')
  const { offboarding } = fileOf(call.company, person)
  if (!offboarding) throw notFound('لا يوجد كشف نهاية خدمة لهذا الموظف.')
  return {
    title: `كشف نهاية الخدمة — ${person.name}`,
    facts: [
      ['آخر يوم عمل', offboarding.ends_on],
      ['السبب', offboarding.reason],
    ],
    table: {
      columns: ['البند', 'المبلغ'],
      rows: Object.entries(SETTLEMENT).map(([name, label]) => [label, Number(offboarding.settlement[name] ?? 0)]),
    },
  }
}

function report(call: Call): PrintedDocument & { table: PrintedTable } {
  const name = call.word('report')
  const isOwn = call.can('hr.self') && call.query.number('person_id') === ownPerson(call)?.id
  if (!isOwn && !call.can('hr.reports.view')) throw forbidden('ليست لديك صلاحية تصدير هذا التقرير')
  if (name === 'statement') return statement(call)
  if (name === 'settlement') return settlement(call)
  const title = TITLES[name] ?? ''
  if (name === 'employees') return { title, table: employees(call) }
  const columns = Object.entries(COLUMNS[name] ?? {})
  return {
    title: [title, call.query.text('month')].filter(Boolean).join(' — '),
    table: {
      columns: ['الرقم', 'الموظف', ...columns.map(([header]) => header)],
      rows: listRows(call, name).map((row) => [
        cell(row.code),
        cell(row.person_name),
        ...columns.map(([, field]) => cell(row[field])),
      ]),
    },
  }
}

export const printReport = (call: Call) => printPage(call.company, report(call))

export function reportSheet(call: Call) {
  const { columns, rows } = report(call).table
  return spreadsheet([columns, ...rows])
}
