import type { BranchRecord } from '../../../api/kestav/branches'

/** Governorate and city, as far as they are known. */
export const branchPlace = ({ governorate, city }: Pick<BranchRecord, 'governorate' | 'city'>): string =>
  [governorate, city].filter(Boolean).join(' · ')
