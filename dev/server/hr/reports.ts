/*
 * Builds HR reports as one neutral document and gives it out as a printed page or a spreadsheet.
 * Both exports go through report, which checks permission and then picks a builder by the report's
 * name. The employee list, the account statement and the end-of-service settlement have builders
 * of their own. The other lists take their rows from listRows and their columns from COLUMNS, and
 * cell makes each value readable. A list's name must therefore be the same in TITLES, COLUMNS and
 * listRows.
 */
import { clockIn } from '../../../shared/baghdadTime'
import { businessDate, monthText } from '../company/time'
import type { Call } from '../http/call'
import { forbidden, notFound } from '../http/refusal'
import { type PrintedDocument, type PrintedTable, printPage } from '../output/printPage'
import type { Value } from '../output/readable'
import { documentSheet } from '../output/spreadsheet'
import { listRows } from './lists'
import { employeeRecord, filtered } from './people'
import { fileOf, ownPerson, personOf, today, visiblePeople } from './records'
import { statementOf } from './statement'

/**
 * The statement and the settlement are absent because their titles are made from the person's
 * name.
 */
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
  attendance: {
    التاريخ: 'date',
    الحضور: 'check_in',
    الانصراف: 'check_out',
    'دقائق التأخير': 'late_minutes',
    الحالة: 'state',
  },
  payroll: {
    الإجمالي: 'gross',
    الاستقطاعات: 'deductions',
    الصافي: 'net',
    المصروف: 'paid',
    المتبقي: 'remaining',
    الحالة: 'status',
  },
  advances: { السلفة: 'amount', المسدد: 'repaid', المتبقي: 'remaining', الأقساط: 'instalments', الحالة: 'status' },
  commissions: {
    التاريخ: 'date',
    الفاتورة: 'invoice_id',
    العمولة: 'amount',
    المصروف: 'paid',
    المتبقي: 'remaining',
    الحالة: 'status',
  },
  leave: { الإجازة: 'type', من: 'starts', إلى: 'ends', الأيام: 'days', الحالة: 'status' },
  resources: { 'نوع السجل': 'kind', التاريخ: 'date' },
}

/** The states and kinds of records as they are read. */
const WORDS: Record<string, string> = {
  present: 'حاضر',
  late: 'متأخر',
  absent: 'غائب',
  leave: 'إجازة',
  holiday: 'عطلة',
  scheduled: 'لم يبدأ الدوام',
  unscheduled: 'بدون وردية',
  draft: 'مسودة',
  reviewed: 'مراجع',
  pending: 'بانتظار الموافقة',
  approved: 'معتمد',
  rejected: 'مرفوض',
  cancelled: 'ملغى',
  void: 'ملغى',
  paid: 'مصروف',
  adjustment: 'تسوية تحتاج مراجعة',
  repaying: 'قيد التسديد',
  repaid: 'مسدد',
  review: 'تقييم أداء',
  goal: 'هدف',
  warning: 'إجراء إداري',
  note: 'ملاحظة',
}

/**
 * A null or missing value becomes empty text. A state without an entry in WORDS is shown as it is
 * stored: late is translated, an unknown word passes through.
 */
function cell({ company }: Call, field: string, value: unknown): Value {
  const text = String(value ?? '')
  switch (field) {
    case 'state':
    case 'status':
    case 'kind':
      return WORDS[text] ?? text
    case 'check_in':
    case 'check_out':
      // Empty text is returned before clockIn is called, so a day without a check-out leaves the
      // cell blank.
      return text && clockIn(company.settings.timeFormat, text)
    case 'invoice_id':
      return `#${text}`
    default:
      // Numbers stay numbers, zero included, instead of turning into text.
      return typeof value === 'number' ? value : text
  }
}

/** The day or month that a work list is kept by; the others show everything. */
function spanOf({ company, query }: Call, name: string) {
  // Without a month in the query the current one is used: 2025-03-14 is cut to 2025-03.
  const month = monthText(query.text('month') || today(company).slice(0, 7))
  if (name === 'payroll') return month
  // The empty text is dropped when report joins the title, so no dash is left hanging.
  if (name !== 'attendance') return ''
  // A given date wins. A month counts only together with a person: person 5 with 2025-03 gives
  // that month, while 2025-03 alone gives today.
  return query.text('date') || (query.number('person_id') && query.text('month') ? month : today(company))
}

function employees(call: Call): PrintedTable {
  return {
    columns: ['الرقم', 'الموظف', 'القسم', 'الوظيفة', 'الهاتف', 'الفرع', 'تاريخ التعيين'],
    rows: filtered(call, visiblePeople(call)).map((person) => {
      const { code, name, department, job_title, phone, branch, joined_on } = employeeRecord(call, person)
      // The order must match the headers above, as cells are paired with columns by position.
      return [code, name, department, job_title, phone, branch, joined_on]
    }),
  }
}

function statement(call: Call): PrintedDocument {
  const { company, query } = call
  // With the payroll permission this finds anybody the user sees. Without it personOf falls back
  // to the user's own file, so an employee with hr.self can still print his own statement.
  const person = personOf(call, query.number('person_id'), 'hr.payroll.view')
  const found = statementOf(company, person, query.text('date_from'), query.text('date_to'))
  return {
    title: `كشف الحساب المالي — ${person.name}`,
    facts: [
      ['الرقم الوظيفي', person.code],
      ['من', query.text('date_from')],
      ['إلى', query.text('date_to')],
      ['رصيد أول الفترة', found.opening],
      ['ذمم السلف', found.advance_remaining],
    ],
    table: {
      columns: ['التاريخ', 'العملية', 'المستحق', 'المدفوع', 'التسويات', 'الرصيد'],
      rows: found.rows.map((row) => [
        businessDate(row.date),
        row.label,
        row.due,
        row.paid,
        row.adjustment,
        row.balance,
      ]),
    },
    totals: [['مستحقات الموظف', found.balance]],
  }
}

/**
 * The keys are those looked up in the stored settlement, and their order here is the order of the
 * printed rows. An amount kept under another key is not printed.
 */
const SETTLEMENT: Record<string, string> = {
  approved_salary_due: 'رواتب سابقة معتمدة لم تُصرف',
  advance_remaining: 'سلف متبقية',
  commission_due: 'عمولات معتمدة متبقية',
  commission_pending: 'عمولات تحتاج مراجعة',
}

function settlement(call: Call): PrintedDocument {
  const person = personOf(call, call.query.number('person_id'), 'hr.payroll.view')
  const { offboarding } = fileOf(call.company, person)
  // Offboarding is null for somebody without a recorded end of service, and then there is nothing
  // to print.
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

function report(call: Call): PrintedDocument {
  const name = call.word('report')
  const isOwn = call.can('hr.self') && call.query.number('person_id') === ownPerson(call)?.id
  if (!isOwn && !call.can('hr.reports.view')) throw forbidden('ليست لديك صلاحية تصدير هذا التقرير')
  // These two return before the column lookup, since neither has an entry in TITLES or COLUMNS.
  if (name === 'statement') return statement(call)
  if (name === 'settlement') return settlement(call)
  const title = TITLES[name] ?? ''
  if (name === 'employees') return { title, table: employees(call) }
  // The headers and the cells of each row are both made from this one array, which keeps them
  // aligned. A new column needs only an entry in COLUMNS and, if its value needs wording, a case
  // in cell.
  const columns = Object.entries(COLUMNS[name] ?? {})
  // A payroll list for March 2025 gets the title followed by a dash and 2025-03; a leave list gets
  // the title alone.
  return {
    title: [title, spanOf(call, name)].filter(Boolean).join(' — '),
    table: {
      columns: ['الرقم', 'الموظف', ...columns.map(([header]) => header)],
      rows: listRows(call, name).map((row) => [
        String(row.code),
        String(row.person_name),
        ...columns.map(([, field]) => cell(call, field, row[field])),
      ]),
    },
  }
}

export const printReport = (call: Call) => printPage(call.company, report(call))

/**
 * Uses the same report as the printed page, so the permission check and the rows are the same in
 * both outputs.
 */
export const reportSheet = (call: Call) => documentSheet(call.company, report(call))
