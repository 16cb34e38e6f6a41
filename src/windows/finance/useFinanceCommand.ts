import type { QueryFamily } from '../../api/families'
import { useCommand } from '../../ui/writes/useCommand'

/** A voucher pays invoices, purchases and the accounts of both sides. */
const MONEY_MOVED: readonly QueryFamily[] = ['finance', 'customers', 'suppliers', 'purchases', 'orders', 'reports']

type FinanceCommandOptions<Body, Result> = Omit<Parameters<typeof useCommand<Body, Result>>[1], 'refreshes'>

/** Sends a form's finance command. Closing the form doesn't stop it: how it ended is said in any case. */
export const useFinanceCommand = <Body, Result = unknown>(
  rule: 'finance' | 'shift' | 'unkeyed',
  options: FinanceCommandOptions<Body, Result>,
) => useCommand<Body, Result>(rule, { ...options, refreshes: MONEY_MOVED })
