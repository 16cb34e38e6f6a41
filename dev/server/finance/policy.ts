import { partOf } from '../company/company'

/** The rules of approval and warning that `settings.save` changes; amounts in dinars. */
export const policyOf = partOf(() => ({
  allow_negative: false,
  /** Who made a voucher may not approve it. */
  separate_approval: false,
  approval_limit: 5_000_000,
  sensitive_threshold: 10_000_000,
  low_balance: 1_000_000,
  due_warning_days: 7,
}))
export type Policy = ReturnType<typeof policyOf>
