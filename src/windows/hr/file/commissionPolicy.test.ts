import { expect, test } from 'vitest'
import { type PolicyForm, policyPayload, policyProblem, withTier } from './commissionPolicy'

const form: PolicyForm = {
  kind: 'sales',
  effectiveFrom: '2026-01-01',
  fixed: 0,
  target: 0,
  percent: '5',
  productId: '',
  tiers: withTier([]),
}

test.each([
  ['5', 500],
  ['0.01', 1],
  ['12.345', 1235],
  ['1.005', 100],
])('%s percent are %i basis points', (percent, points) =>
  expect(policyPayload(7, { ...form, percent })).toMatchObject({ basis_points: points }),
)

test('a policy carries the terms of its kind', () => {
  expect(policyPayload(7, { ...form, kind: 'fixed', fixed: 2_000 })).toEqual({
    person_id: 7,
    effective_from: '2026-01-01',
    kind: 'fixed',
    fixed: 2_000,
    target: 0,
    basis_points: 500,
  })
  const [, second] = withTier(form.tiers)
  expect(
    policyPayload(7, { ...form, kind: 'tiered', tiers: [second ?? form.tiers[0]].flatMap((t) => t ?? []) }),
  ).toMatchObject({
    tiers: [{ up_to: 2_000_000, basis_points: 500 }],
  })
  expect(policyProblem({ ...form, kind: 'product' })).toBe('أدخل رقم المنتج')
  expect(policyProblem({ ...form, percent: '101' })).not.toBeNull()
  expect(policyProblem({ ...form, kind: 'fixed', percent: '' })).toBeNull()
})
