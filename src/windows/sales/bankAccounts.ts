import type { PaymentAccount } from '../../api/kestav/pos'

export const isCashAccount = (account: PaymentAccount) => account.type.toLowerCase() === 'cash'

export type ListedBankAccount = {
  id: number
  name: string
  /** Null where one branch is all there is. */
  branch: string | null
}

/** The bank accounts that a sale in the branch may choose from; every branch's where the branch has none. */
export function listBankAccounts(accounts: PaymentAccount[], branchId: number | null): ListedBankAccount[] {
  const seen = new Set<number>()
  const banks = accounts.filter((account) => {
    if (isCashAccount(account) || seen.has(account.id)) return false
    seen.add(account.id)
    return true
  })
  const inBranch = banks.filter(({ branch_id }) => branchId === null || branch_id === null || branch_id === branchId)
  const kept = inBranch.length ? inBranch : banks
  const branches = new Set(kept.map(({ branch_id }) => branch_id).filter((id) => id !== null))
  const byName = new Intl.Collator('ar')
  return kept
    .map(({ id, name, branch_name }) => ({ id, name, branch: branches.size > 1 ? (branch_name ?? null) : null }))
    .sort((a, b) => byName.compare(a.branch ?? '', b.branch ?? '') || byName.compare(a.name, b.name))
}

/** The chosen account while it is listed, else the usual one, else the only one there is. */
export function pickBankAccount(accounts: ListedBankAccount[], chosen: number | null, usual: number | null) {
  const isListed = (id: number | null) => accounts.some((account) => account.id === id)
  if (accounts.length === 0 || isListed(chosen)) return chosen
  if (isListed(usual)) return usual
  return accounts.length === 1 ? (accounts[0]?.id ?? null) : null
}
