import type { Company } from '../company/company'
import { sum } from '../company/lists'
import type { Person } from '../company/records'
import { businessDate, monthText } from '../company/time'
import type { Call } from '../http/call'
import { advancesOf, showAdvance } from './advances'
import { allCommissions } from './commissions'
import { approvedItems, deductionsOf, grossOf } from './payroll'
import { personOf } from './records'

const PAGE_SIZE = 25

interface Entry {
  date: string
  label: string
  due: number
  paid: number
  adjustment: number
  reference: { type: string; id: number }
}

/** What the company came to owe somebody, and what it paid him, oldest first. */
function entriesOf(company: Company, person: Person): Entry[] {
  const nothing = { due: 0, paid: 0, adjustment: 0 }
  const salaries = approvedItems(company, person.id).flatMap(({ item, run }): Entry[] => {
    const reference = { type: 'payroll', id: item.id }
    const deductions = deductionsOf(item)
    const month = monthText(run.month)
    return [
      { ...nothing, date: run.approved_at, label: `راتب ${month}`, due: grossOf(item), reference },
      ...(deductions
        ? [{ ...nothing, date: run.approved_at, label: `استقطاعات ${month}`, adjustment: -deductions, reference }]
        : []),
      ...item.payments.map(({ at, amount, account }) => ({
        ...nothing,
        date: at,
        label: `صرف راتب ${month} — ${account}`,
        paid: amount,
        reference,
      })),
    ]
  })
  const commissions = allCommissions(company).flatMap((commission): Entry[] => {
    if (commission.person_id !== person.id || commission.source !== 'hr') return []
    if (!['approved', 'paid'].includes(commission.status)) return []
    const { date, amount, paid, invoice_id } = commission
    const entry = { ...nothing, date, reference: { type: 'commission', id: commission.id } }
    return [
      { ...entry, label: `عمولة طلب #${invoice_id}`, due: amount },
      ...(paid ? [{ ...entry, label: `صرف عمولة طلب #${invoice_id}`, paid }] : []),
    ]
  })
  return [...salaries, ...commissions].sort((a, b) => (a.date < b.date ? -1 : a.date > b.date ? 1 : 0))
}

export function statementOf(company: Company, person: Person, from: string, to: string) {
  let balance = 0
  let opening = 0
  const rows = []
  for (const [index, { reference, ...entry }] of entriesOf(company, person).entries()) {
    const day = businessDate(entry.date)
    if (to && day > to) break
    balance += entry.due + entry.adjustment - entry.paid
    if (from && day < from) {
      opening = balance
      continue
    }
    rows.push({
      ...entry,
      key: `${reference.type}-${reference.id}-${index}`,
      balance,
      document: {
        kind: entry.paid ? 'payment' : 'entry',
        id: index + 1,
        number: `HR-${String(reference.id).padStart(5, '0')}-${index + 1}`,
        reference_type: reference.type,
        reference_id: reference.id,
        description: entry.label,
        debit: entry.due ? 'الرواتب والأجور' : 'مستحقات الموظفين',
        credit: entry.paid ? 'الصندوق' : entry.due ? 'مستحقات الموظفين' : 'الرواتب والأجور',
        amount: entry.due || entry.paid || Math.abs(entry.adjustment),
      },
    })
  }
  const advances = advancesOf(company)
    .filter((advance) => advance.person_id === person.id)
    .map((advance) => showAdvance(company, advance))
    .filter((advance) => advance.remaining > 0)
    .map(({ id, amount, repaid, remaining, reason, status }) => ({ id, amount, repaid, remaining, reason, status }))
  return {
    person_id: person.id,
    name: person.name,
    code: person.code,
    opening,
    balance,
    due: sum(rows, (row) => row.due),
    paid: sum(rows, (row) => row.paid),
    adjustment: sum(rows, (row) => row.adjustment),
    advance_remaining: sum(advances, (advance) => advance.remaining),
    advances,
    rows,
  }
}

export function readStatement(call: Call) {
  const { company, query } = call
  const person = personOf(call, query.number('person_id'), 'hr.payroll.view', 'hr.commission.view', 'hr.advance.view')
  const { rows, ...statement } = statementOf(company, person, query.text('date_from'), query.text('date_to'))
  const total_pages = Math.max(1, Math.ceil(rows.length / PAGE_SIZE))
  const page = Math.min(total_pages, Math.max(1, query.number('page') ?? 1))
  return {
    ...statement,
    rows: rows.slice((page - 1) * PAGE_SIZE, page * PAGE_SIZE),
    total: rows.length,
    page,
    total_pages,
  }
}
