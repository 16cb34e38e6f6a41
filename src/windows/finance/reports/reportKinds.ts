import type { OperationalReportName } from '../../../api/kestav/finance'

/** Reports that add up from the accounts; each shows accounts of some types. */
export const LEDGER_REPORTS = {
  trial: { print: 'trial-balance', types: null },
  profit: { print: 'profit-loss', types: ['revenue', 'expense'] },
  balance: { print: 'balance-sheet', types: ['asset', 'liability', 'equity'] },
} as const
export type LedgerReport = keyof typeof LEDGER_REPORTS

export type AccountingReportKind = 'journal' | 'cash' | LedgerReport | OperationalReportName

export const REPORT_LABELS: Record<AccountingReportKind, string> = {
  journal: 'القيود',
  trial: 'ميزان المراجعة',
  profit: 'الأرباح والخسائر',
  balance: 'الميزانية العمومية',
  cash: 'التدفق النقدي',
  'customer-aging': 'أعمار ديون العملاء',
  'supplier-aging': 'أعمار ديون الموردين',
  instalments: 'الأقساط القادمة والمتأخرة',
  'employee-advances': 'سلف الموظفين',
  'reconciliation-differences': 'التسويات والفروقات',
}

export const ACTIVITY_LABELS: Readonly<Record<string, string>> = {
  operating: 'تشغيلي',
  investing: 'استثماري',
  financing: 'تمويلي',
}

export const isLedgerReport = (kind: AccountingReportKind): kind is LedgerReport => Object.hasOwn(LEDGER_REPORTS, kind)

/** A balance sheet tells what has come together up to a day, from the beginning. */
export const startOf = (kind: AccountingReportKind, from: string): string => (kind === 'balance' ? '' : from)
