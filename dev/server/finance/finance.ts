import { z } from 'zod'
import type { Permission } from '../../../shared/session'
import type { Company } from '../company/company'
import type { Call } from '../http/call'
import { key } from '../http/input'
import { invalid } from '../http/refusal'
import type { Group } from '../http/router'
import { closeShift, listShifts, openShift, shiftDetails } from './cashShifts'
import { compare, listSnapshots, measure, position, snapshot } from './control'
import { loanCommands } from './loanCommands'
import { type Loan, loansOf } from './loans'
import { printComparison, printLoan, printReport, printShift, printSnapshot, printVoucher } from './prints'
import { createStatement, matchLine, showStatement, statementsOf } from './reconciliation'
import {
  accountLedger,
  attach,
  attachment,
  exportVouchers,
  journal,
  listLoans,
  listVouchers,
  loanDetails,
  meta,
  notices,
  parties,
  party,
  voucherDetails,
} from './records'
import { cashFlow, operationalReport, periodOf, trialBalance } from './reports'
import { applyMigration, closePeriod, createAccount, migration, reopenPeriod, saveSettings, settings } from './settings'
import { voucherCommands } from './voucherCommands'
import { type Voucher, vouchersOf } from './vouchers'

export const finance: Group = {
  data: {
    'GET /api/finance/meta': ['finance.view', meta],
    'GET /api/finance/vouchers': ['finance.view', listVouchers],
    'GET /api/finance/vouchers/{id}': [
      'finance.view',
      (call) => showVoucher(call, vouchersOf(call.company).get(call.id())),
    ],
    'GET /api/finance/vouchers/export/content': ['finance.print', exportVouchers],
    'GET /api/finance/loans': ['finance.view', listLoans],
    'GET /api/finance/loans/{id}': ['finance.view', (call) => showLoan(call, loansOf(call.company).get(call.id()))],
    'GET /api/finance/parties': ['finance.view', parties],
    'GET /api/finance/parties/{type:customer|supplier}/{id}': ['finance.view', party],
    'GET /api/finance/journal': ['finance.ledger', journal],
    'GET /api/finance/accounts/{id}/ledger': ['finance.view', accountLedger],
    'GET /api/finance/settings': ['finance.settings', settings],
    'GET /api/finance/migration/preview': ['finance.settings', migration],
    'GET /api/finance/reconciliations': ['finance.view', ({ company }) => ({ items: statements(company) })],
    'GET /api/finance/notifications': ['finance.view', notices],
    'GET /api/finance/reports/trial-balance': ['finance.ledger', (call) => trialBalance(call.company, periodOf(call))],
    'GET /api/finance/reports/cash-flow': ['finance.ledger', (call) => cashFlow(call.company, periodOf(call))],
    'GET /api/finance/reports/{report:customer-aging|supplier-aging|instalments|employee-advances|reconciliation-differences}':
      ['finance.ledger', (call) => operationalReport(call.company, call.word('report'), periodOf(call))],
    'POST /api/finance/attachments/{kind:voucher|loan}/{id}': ['finance.create', attach],
    'GET /api/finance/attachments/{id}/content': ['finance.view', attachment],
    'GET /api/finance/cash-shifts': ['finance.view', listShifts],
    'GET /api/finance/cash-shifts/{id}': ['finance.view', shiftDetails],
    'GET /api/finance/control/current': ['finance.view', ({ company }) => position(company)],
    'GET /api/finance/control/snapshots': ['finance.view', listSnapshots],
    'GET /api/finance/control/snapshots/{id}': ['finance.view', (call) => snapshot(call)],
    'GET /api/finance/control/compare': ['finance.view', compare],
    'POST /api/finance/commands': ['finance.view', command],
  },
  raw: {
    'GET /accounts/finance/vouchers/{id}/print': ['finance.print', printVoucher],
    'GET /accounts/finance/loans/{id}/print': ['finance.print', printLoan],
    'GET /accounts/finance/cash-shifts/{id}/print': ['finance.print', printShift],
    'GET /accounts/finance/reports/{report:[a-z-]+}/print': ['finance.print', printReport],
    'GET /accounts/finance/control/snapshots/{id}/print': ['finance.print', printSnapshot],
    'GET /accounts/finance/control/compare/print': ['finance.print', printComparison],
  },
}

const statements = (company: Company) =>
  statementsOf(company)
    .rows.toReversed()
    .map((statement) => showStatement(company, statement))

const showVoucher = ({ company }: Call, voucher: Voucher) => voucherDetails(company, voucher)
const showLoan = ({ company }: Call, loan: Loan) => loanDetails(company, loan)

type Command = [needs: Permission[], run: (call: Call) => unknown]
const voucher = (run: (call: Call) => Voucher, ...needs: Permission[]): Command => [
  needs,
  (call) => showVoucher(call, run(call)),
]
const loan = (run: (call: Call) => Loan): Command => [
  ['finance.create', 'finance.loans'],
  (call) => showLoan(call, run(call)),
]

/** Every change in finance comes as one of these operations. */
const COMMANDS: Record<string, Command> = {
  'voucher.create': voucher(voucherCommands.create, 'finance.create'),
  'voucher.edit': voucher(voucherCommands.edit, 'finance.create'),
  'voucher.submit': voucher(voucherCommands.submit, 'finance.create'),
  'voucher.cancel': voucher(voucherCommands.cancel, 'finance.create'),
  'credit.apply': voucher(voucherCommands.applyCredit, 'finance.create'),
  'voucher.approve': voucher(voucherCommands.approve, 'finance.approve'),
  'voucher.reject': voucher(voucherCommands.reject, 'finance.approve'),
  'voucher.reverse': voucher(voucherCommands.reverse, 'finance.reverse'),
  'loan.create': loan(loanCommands.create),
  'loan.fund': loan(loanCommands.fund),
  'loan.pay': loan(loanCommands.pay),
  'loan.accrue': loan(loanCommands.accrue),
  'loan.reschedule': loan(loanCommands.reschedule),
  'reconciliation.create': [['finance.reconcile'], createStatement],
  'reconciliation.match': [['finance.reconcile'], matchLine],
  'period.close': [['finance.settings'], closePeriod],
  'period.reopen': [['finance.settings'], reopenPeriod],
  'settings.save': [['finance.settings'], saveSettings],
  'account.create': [['finance.settings'], createAccount],
  'migration.apply': [['finance.settings'], applyMigration],
  'cash_shift.open': [['finance.create'], openShift],
  'cash_shift.close': [['finance.approve'], closeShift],
  'control.measure': [['finance.reconcile'], measure],
}

function command(call: Call) {
  const { operation, idempotency_key } = call.read(
    z.looseObject({ operation: z.string(), idempotency_key: z.union([key, z.string().min(12).max(80)]) }),
  )
  const found = COMMANDS[operation]
  if (!found) throw invalid('العملية المالية غير معروفة.')
  const [needs, run] = found
  call.need(...needs)
  return call.once(idempotency_key, call.request.body, () => run(call))
}
