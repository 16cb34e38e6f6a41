import type { BranchCashAccount } from '../../../api/kestav/branchCash'

export const accountOptions = (accounts: readonly BranchCashAccount[]) =>
  accounts.map(({ id, name, branch_name }) => ({ value: id, label: `${branch_name} — ${name}` }))
