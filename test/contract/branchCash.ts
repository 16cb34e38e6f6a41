/*
 * Runs the page's branch cash client against the test server and compares its replies with the
 * balances in the company's books. Each member exercises the client method of the same name, from
 * reading accounts and lists to creating, approving and receiving a transfer.
 */
import { expect } from 'vitest'
import { branchCash } from '../../src/api/kestav/branchCash'
import type { Contract } from './world'

/**
 * Each call makes a new operation_id, so a test that wants to repeat an operation must keep the
 * object.
 */
const transfer = () => ({
  from_account_id: 1,
  to_account_id: 2,
  amount: 250_000,
  reason: 'تغذية الصندوق',
  reference: '',
  operation_id: crypto.randomUUID(),
})

export const branchCashContract: Contract<typeof branchCash> = {
  async meta({ signIn }) {
    expect(await branchCash.meta()).toMatchObject({ can_execute_now: true, pending: { count: 2 } })
    await signIn('ali.h')
    const { accounts } = await branchCash.meta()
    // This user sees the balance only of the account from which he may send; the others come as
    // null.
    expect(accounts.map((account) => [account.can_send_from, account.balance === null])).toEqual([
      [true, false],
      [false, true],
      [false, true],
    ])
  },
  async list() {
    expect((await branchCash.list('open', '')).rows).toHaveLength(2)
    expect((await branchCash.list('completed', '')).rows).toEqual([])
  },
  async create({ company, server }) {
    const before = company.books.balance({ treasury: 1 })
    const request = { ...transfer(), execute_now: true as const }
    // The reply is lost, so the page sees a network error. Sending the same request with the same
    // operation_id must then take 250,000 from account 1 once, not 500,000 in two transfers.
    server.next('POST /api/v1/desktop/branch-cash', { after: 'drop' })
    await expect(branchCash.create(request)).rejects.toMatchObject({ kind: 'network' })
    expect((await branchCash.create(request)).transfer).toMatchObject({ status: 'completed', posted: true })
    expect(company.books.balance({ treasury: 1 })).toBe(before - 250_000)
    await expect(branchCash.create({ ...transfer(), amount: 9e12 })).rejects.toMatchObject({ kind: 'conflict' })
  },
  async act({ company }) {
    const { transfer: made } = await branchCash.create(transfer())
    expect((await branchCash.act(made.id, 'approve')).transfer).toMatchObject({ can_receive: true, posted: false })
    // Read after the approval, so the rise of 250,000 is due to the receipt alone.
    const before = company.books.balance({ treasury: 2 })
    expect((await branchCash.act(made.id, 'receive')).transfer.status).toBe('completed')
    expect(company.books.balance({ treasury: 2 })).toBe(before + 250_000)
    await expect(branchCash.act(made.id, 'cancel')).rejects.toMatchObject({ kind: 'conflict' })
  },
}
