import type { Call } from '../http/call'

/** The accounts of the present scope; money usually goes through the working branch's own. */
export function accountsInScope(call: Call) {
  const accounts = call.company.books.treasury.rows.filter((account) => call.sees(account.branch_id))
  const usual = accounts.find((account) => account.branch_id === call.branchFor()) ?? accounts[0]
  return accounts.map((account) => ({ ...account, is_default: account === usual }))
}
