/*
 * Compares what the company's records say it has and owes with its journal, and keeps such
 * positions as snapshots. position builds the current state from figures and the account balances;
 * measure adds the counted money and stores the result with a mark of how far the journal had got.
 * compare then uses the marks of two snapshots to pick the entries booked between them and checks
 * whether the change in net assets explains the booked profit. Account balances are positive for
 * debits and negative for credits, which is why several signs are turned.
 */
import { z } from 'zod'
import type { AccountKey, AccountType } from '../company/books'
import { type Company, partOf } from '../company/company'
import { itemsPage, sum } from '../company/lists'
import { Table } from '../company/tables'
import { timestamp } from '../company/time'
import type { Call } from '../http/call'
import { id, number, requiredText, text } from '../http/input'
import { conflict, invalid } from '../http/refusal'
import { revisionOf } from '../http/revisions'
import { figures } from './figures'

type Position = ReturnType<typeof position>

interface Snapshot {
  id: number
  name: string
  created_at: string
  created_by: string
  reason: string
  data: Position & {
    /**
     * The registered totals corrected by the counting differences; the registered and ledger
     * figures stay beside them unchanged.
     */
    measured: { assets: number; liabilities: number; net_assets: number }
    treasury_counts: {
      id: number
      name: string
      registered: number
      actual: number
      difference: number
      evidence: string
    }[]
    /**
     * Number of journal entries when the snapshot was taken. compare uses it as a position in the
     * list, so entries must only be appended, never removed or reordered.
     */
    ledger_cursor: number
    ledger_hash: string
  }
}
const snapshotsOf = partOf(() => new Table<Snapshot>())

const net = (assets: number, liabilities: number) => ({ assets, liabilities, net_assets: assets - liabilities })

export function position(company: Company) {
  // Positive when the records show more than the journal: a target of 1000 against 900 booked
  // gives 100.
  const rows = figures(company).map((figure) => ({ ...figure, difference: figure.target - figure.current }))
  const registered = (type: 'asset' | 'liability') =>
    sum(
      rows.filter((row) => row.type === type),
      (row) => row.target,
    )
  const booked = (type: AccountType) =>
    sum(
      company.books.accounts.rows.filter((account) => account.type === type),
      (account) => account.balance,
    )
  // Revenue is held as a credit and so is negative. With revenue at -500 and expenses at 100, the
  // profit is 0 + 500 - 100 = 400. Subtracting from 0 also avoids a negative zero.
  const profit = 0 - booked('revenue') - booked('expense')
  // Assets of 900, liabilities of -300 and equity of -200 beside that profit of 400 give net
  // assets of 600, which equals 400 + 200. The balanced flag below tests exactly this equation.
  const ledger = { ...net(booked('asset'), 0 - booked('liability')), profit, equity: 0 - booked('equity') }
  return {
    rows,
    registered: net(registered('asset'), registered('liability')),
    ledger: { ...ledger, balanced: ledger.net_assets === ledger.profit + ledger.equity },
    coverage_issues: rows
      .filter((row) => row.difference !== 0)
      .map(({ key, name, difference }) => ({ key, message: `${name}: السجل لا يطابق القيود`, amount: difference })),
    independent_branches: false,
    generated_at: timestamp(company.now()),
    basis_version: 1,
  }
}

/**
 * The short form for lists, which leaves out the bulky data. Its net assets are the measured ones,
 * while its profit comes from the journal.
 */
const summary = ({ id, name, created_at, created_by, reason, data }: Snapshot) => ({
  id,
  name,
  created_at,
  created_by,
  reason,
  net_assets: data.measured.net_assets,
  ledger_profit: data.ledger.profit,
  coverage_issues_count: data.coverage_issues.length,
})

export const listSnapshots = ({ company, query }: Call) =>
  itemsPage(query, snapshotsOf(company).rows.toReversed(), { show: summary })

/**
 * The id comes from the route unless the caller passes one.
 */
export function snapshot(call: Call, snapshotId = call.id()) {
  const found = snapshotsOf(call.company).get(snapshotId, 'المعاينة غير موجودة.')
  return { ...summary(found), data: found.data }
}

const measurement = z.object({
  name: requiredText('اكتب اسم المعاينة.'),
  reason: requiredText('اكتب سبب المعاينة.'),
  treasury_counts: z.array(z.object({ id, actual: number.pipe(z.int()), evidence: text })),
})

/** Keeps what was counted beside what is registered; books nothing. */
export function measure(call: Call) {
  const { company, user } = call
  const { name, reason, treasury_counts } = call.read(measurement)
  // Taken once, so that the counts are set against the same figures that the snapshot stores.
  const current = position(company)
  const counted = treasury_counts.map(({ id, actual, evidence }) => {
    // Only treasury figures carry a treasury_account_id, so the id of a count can't match stock or
    // debts.
    const row = current.rows.find((row) => row.treasury_account_id === id)
    if (!row) throw invalid('أحد الحسابات المعدودة غير موجود.')
    // A shortage is negative: 480 counted where 500 is registered gives -20.
    return { id, name: row.name, registered: row.target, actual, difference: actual - row.target, evidence }
  })
  if (counted.length < company.books.treasury.rows.length) throw invalid('أكمل العد لكل حساب.')
  const { assets, liabilities } = current.registered
  const { entries, accounts } = company.books
  // Counting corrects only the assets. Registered assets of 1000 with a difference of -20 and
  // liabilities of 300 are stored as measured net assets of 680.
  return summary(
    snapshotsOf(company).add({
      name,
      reason,
      created_at: timestamp(company.now()),
      created_by: user.name,
      data: {
        ...current,
        measured: net(assets + sum(counted, (count) => count.difference), liabilities),
        treasury_counts: counted,
        ledger_cursor: entries.length,
        ledger_hash: revisionOf([entries.length, accounts.rows.map((account) => account.balance)]),
      },
    }),
  )
}

/** Sets the change of the net assets between two snapshots against the booked profit. */
export function compare({ company, query }: Call) {
  const snapshots = snapshotsOf(company)
  const start = snapshots.get(query.number('start'), 'معاينة البداية غير موجودة.')
  const end = snapshots.get(query.number('end'), 'معاينة النهاية غير موجودة.')
  // Ids stand for age here, and equal ids are refused too, so a snapshot can't be compared with
  // itself.
  if (start.id >= end.id) throw conflict('معاينة النهاية أقدم من معاينة البداية.')
  // The end is exclusive: cursors 10 and 14 select the entries at positions 10 to 13, which were
  // booked after the first snapshot and before the second.
  const between = company.books.entries.slice(start.data.ledger_cursor, end.data.ledger_cursor)
  const added = (key: AccountKey) => {
    const { id } = company.books.account(key)
    // Credits count up and debits count down, so the result is the growth of an account that
    // normally holds a credit.
    return sum(between, (entry) => (entry.credit_id === id ? entry.amount : entry.debit_id === id ? -entry.amount : 0))
  }
  const capital = added('capital')
  // Drawings are debited, so added gives a negative number; turning it yields the amount taken
  // out.
  const owner_drawings = 0 - added('drawings')
  const opening_adjustments = added('opening')
  const net_assets_change = end.data.measured.net_assets - start.data.measured.net_assets
  const accounting_profit = end.data.ledger.profit - start.data.ledger.profit
  // Removes what changed the net assets without being profit. A rise of 500 with 300 of new
  // capital and 50 of drawings leaves 500 - 300 + 50 = 250.
  const derived_profit = net_assets_change - capital + owner_drawings - opening_adjustments
  // Taken from the end snapshot only. Any issue there keeps matched false, even when both profits
  // agree.
  const coverage_issues = end.data.coverage_issues
  return {
    start: summary(start),
    end: summary(end),
    net_assets_change,
    capital,
    owner_drawings,
    opening_adjustments,
    other_equity: 0,
    accounting_profit,
    derived_profit,
    difference: derived_profit - accounting_profit,
    matched: derived_profit === accounting_profit && coverage_issues.length === 0,
    coverage_issues,
    note: 'يقارن تغير صافي الأصول المقاسة بالربح المسجل في القيود بين المعاينتين.',
  }
}
