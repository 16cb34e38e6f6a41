import type { CommissionTypeLabels } from '../hrWords'

export type CommissionKind = keyof typeof CommissionTypeLabels

/** A band of monthly sales and the share that is earned within it. */
export type Tier = { id: number; upTo: number; percent: string }

export type PolicyForm = {
  kind: CommissionKind
  effectiveFrom: string
  fixed: number
  target: number
  percent: string
  productId: string
  tiers: readonly Tier[]
}

const NEXT_TIER = 1_000_000
export const MOST_TIERS = 10

export const withTier = (tiers: readonly Tier[]): Tier[] => {
  const last = tiers.at(-1)
  return [...tiers, { id: (last?.id ?? 0) + 1, upTo: (last?.upTo ?? 0) + NEXT_TIER, percent: '5' }]
}

/** Hundredths of a percent. */
const basisPoints = (percent: string): number => Math.round(Number(percent) * 100)

const isPercent = (text: string) => text.trim() !== '' && Number(text) >= 0 && Number(text) <= 100

export const usesPercent = (kind: CommissionKind) => ['sales', 'profit', 'product'].includes(kind)

export function policyProblem({ kind, effectiveFrom, percent, productId, tiers }: PolicyForm): string | null {
  if (!effectiveFrom) return 'اختر تاريخ السريان'
  if (usesPercent(kind) && !isPercent(percent)) return 'أدخل نسبة من 0 إلى 100'
  if (kind === 'product' && !/^0*[1-9]\d*$/.test(productId)) return 'أدخل رقم المنتج'
  if (kind === 'tiered' && !tiers.every((tier) => isPercent(tier.percent))) return 'أدخل نسبة كل شريحة من 0 إلى 100'
  return null
}

export const policyPayload = (
  personId: number,
  { kind, effectiveFrom, fixed, target, percent, productId, tiers }: PolicyForm,
) => ({
  person_id: personId,
  effective_from: effectiveFrom,
  kind,
  fixed,
  target,
  basis_points: basisPoints(percent) || 0,
  ...(kind === 'product' && { product_id: Number(productId) }),
  ...(kind === 'tiered' && {
    tiers: tiers.map((tier) => ({ up_to: tier.upTo, basis_points: basisPoints(tier.percent) })),
  }),
})
