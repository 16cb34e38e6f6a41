/*
 * Checks bank statements against the books: a statement is stored with all its lines unmatched,
 * then lines are tied one by one to ledger movements by entry number. Both operations answer with
 * the same view, which works out candidates, difference and status afresh instead of storing them.
 * Matching looks the movement up among the candidates again, so the rule that builds the offered
 * list also guards the write.
 */
import { z } from 'zod'
import { type Company, partOf } from '../company/company'
import { sum } from '../company/lists'
import { Table } from '../company/tables'
import type { Call } from '../http/call'
import { date, id, number, requiredText, text } from '../http/input'
import { conflict, invalid } from '../http/refusal'

interface Statement {
  id: number
  treasury_account_id: number
  starts_on: string
  ends_on: string
  opening_balance: number
  closing_balance: number
  /**
   * Line ids count from 1 within each statement, so a line is identified only together with its
   * statement. A null ledger_key means the line is not matched yet.
   */
  lines: { id: number; date: string; amount: number; reference: string; ledger_key: string | null }[]
}
export const statementsOf = partOf(() => new Table<Statement>())

/** The account's movements of the period that no line of any statement is matched to. */
function candidates(company: Company, { treasury_account_id, starts_on, ends_on }: Statement) {
  const taken = new Set(statementsOf(company).rows.flatMap((other) => other.lines.map((line) => line.ledger_key)))
  return company.books
    .movements(treasury_account_id)
    .filter(({ entry }) => entry.date >= starts_on && entry.date <= ends_on && !taken.has(entry.number))
    .map(({ entry, amount }) => ({ key: entry.number, date: entry.date, amount, note: entry.description }))
}

/** What the statement's balances and its lines disagree by. */
export const differenceOf = (statement: Statement) =>
  statement.closing_balance - statement.opening_balance - sum(statement.lines, (line) => line.amount)

export function showStatement(company: Company, statement: Statement) {
  // Balances of 1,000 and 1,500 with lines of 700 and -200 differ by 1,500 - 1,000 - 500 = 0, yet
  // the status stays pending until the last line has its key.
  const isMatched = differenceOf(statement) === 0 && statement.lines.every((line) => line.ledger_key)
  return {
    ...statement,
    candidates: candidates(company, statement),
    difference: differenceOf(statement),
    status: isMatched ? 'matched' : 'pending',
  }
}

const form = z.object({
  treasury_account_id: id,
  starts_on: date,
  ends_on: date,
  opening_balance: number,
  closing_balance: number,
  lines: z.array(z.object({ date, amount: number, reference: text })).min(1, 'أدخل حركات الكشف.'),
})

export function createStatement(call: Call) {
  const { company } = call
  const sent = call.read(form)
  if (sent.starts_on > sent.ends_on) throw invalid('تاريخ نهاية الكشف قبل بدايته.')
  company.books.account({ treasury: sent.treasury_account_id })
  const statement = statementsOf(company).add({
    ...sent,
    lines: sent.lines.map((line, index) => ({ ...line, id: index + 1, ledger_key: null })),
  })
  return showStatement(company, statement)
}

export function matchLine(call: Call) {
  const { company } = call
  const sent = call.read(
    z.object({ id, line_id: id, ledger_key: z.string(), reason: requiredText('اكتب سبب المطابقة.') }),
  )
  const statement = statementsOf(company).get(sent.id, 'الكشف غير موجود.')
  const line = statement.lines.find((line) => line.id === sent.line_id)
  if (!line || line.ledger_key) throw conflict('السطر مطابق مسبقاً أو غير موجود.')
  const movement = candidates(company, statement).find((candidate) => candidate.key === sent.ledger_key)
  // When no candidate is found the amount is undefined, which equals no number. One test thus
  // refuses a missing, already taken or out-of-period movement as well as a wrong amount.
  if (movement?.amount !== line.amount) throw conflict('الحركة لا تساوي مبلغ السطر أو سبقت مطابقتها.')
  line.ledger_key = sent.ledger_key
  return showStatement(company, statement)
}
