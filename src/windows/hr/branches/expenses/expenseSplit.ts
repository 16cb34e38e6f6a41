import type { ExpenseSplitRule } from '../../../../api/kestav/branches'

/** Under the other rules the server weighs the branches itself. */
export const isWeighedByHand = (rule: ExpenseSplitRule): boolean => rule !== 'sales' && rule !== 'employees'

/** What the server is asked with: the branches that share, and the values typed for them. */
export function expenseSplit(rule: ExpenseSplitRule, typed: Record<number, string>, branchIds: readonly number[]) {
  const weights = Object.fromEntries(
    Object.entries(typed).flatMap(([id, text]) => {
      const weight = Number(text)
      return weight > 0 ? [[id, weight]] : []
    }),
  )
  return {
    rule,
    weights,
    branch_ids: branchIds.filter((id) => !isWeighedByHand(rule) || Object.hasOwn(weights, id)),
  }
}
