import { describe, expect, test } from 'vitest'
import type { Instalment, InstalmentPlan } from '../../../../api/kestav/customers'
import { generateInstalmentSchedule } from '../../instalmentSchedule'
import { isPlanReady, LARGEST_DEBT, type PlanFields, type PlanSource, planSource } from './planSource'
import { isScheduleValid, scheduleChanges, scheduleRows } from './scheduleRows'

const instalment = (id: number, total: number, paid = 0): Instalment => ({
  id,
  number: id,
  total,
  paid,
  date: `2025-0${id}-28`,
})
const planOf = (installments: Instalment[], protected_ids: number[] = []): InstalmentPlan => ({
  id: 1,
  customer_id: 2,
  invoice_id: null,
  revision: '',
  history: [],
  history_total: 0,
  installments,
  protected_ids,
  total: installments.reduce((sum, { total }) => sum + total, 0),
  paid: installments.reduce((sum, { paid }) => sum + paid, 0),
})

describe('a rescheduled plan', () => {
  const plan = planOf([instalment(1, 30, 30), instalment(2, 30, 10), instalment(3, 30), instalment(4, 0)], [4])
  test.each([
    { totals: [30, 40, 20, 0], valid: true },
    { totals: [30, 10, 50, 0], valid: true },
    { totals: [30, 40, 30, 0], valid: false, why: 'the debt would grow' },
    { totals: [30, 9, 51, 0], valid: false, why: 'less than what is paid on it' },
    { totals: [30, 60, 0, 0], valid: false, why: 'an empty instalment that never was paid' },
  ])('with $totals is valid: $valid ($why)', ({ totals, valid }) => {
    const rows = scheduleRows(plan).map((row, place) => ({ ...row, total: totals[place] ?? 0 }))
    expect(isScheduleValid(plan, rows)).toBe(valid)
  })

  test('tells what was moved, added and dropped', () => {
    const entry = { id: 1, actor: '', date: '', reason: '' }
    const moved = { ...instalment(2, 30), date: '2025-03-15' }
    const changes = scheduleChanges({
      ...entry,
      before: [instalment(1, 30), instalment(2, 30), instalment(3, 20)],
      after: [instalment(1, 30), moved, instalment(4, 20)],
    })
    expect(changes).toEqual([
      { kind: 'moved', number: 2, from: instalment(2, 30), to: moved },
      { kind: 'added', number: 4, from: { date: '—', total: 0 }, to: instalment(4, 20) },
      { kind: 'dropped', number: 3, total: 20 },
    ])
  })
})

describe('a new division', () => {
  const fields: PlanFields = {
    count: 3,
    first: '2025-01-31',
    interval: 'monthly',
    reason: 'باتفاق',
    amount: 0,
    reference: '',
  }
  const isReady = (source: PlanSource, kind: 'debt' | 'plan', edit: Partial<PlanFields>) => {
    const { count, first, interval, ...rest } = { ...fields, ...edit }
    const free = kind === 'debt' ? rest.amount : source.total - source.fixed.reduce((sum, { total }) => sum + total, 0)
    const preview = generateInstalmentSchedule(free, count, first, interval)
    return isPlanReady(
      source,
      kind === 'debt' ? { kind } : { kind, id: 1 },
      { count, first, interval, ...rest },
      preview,
    )
  }

  test('leaves paid and protected instalments alone, and refuses when no other is left', () => {
    const source = planSource(planOf([instalment(1, 500, 5), instalment(2, 500), instalment(3, 5000)], [2]))
    expect(source.fixed.map(({ id }) => id)).toEqual([1, 2])
    expect(isReady(source, 'plan', { count: 238 })).toBe(true)
    expect(isReady(source, 'plan', { count: 239 })).toBe(false)
    expect(isReady(source, 'plan', { reason: ' أ ب' })).toBe(true)
    expect(isReady(source, 'plan', { reason: '  أ ' })).toBe(false)
    expect(planSource(planOf([instalment(1, 500, 5)])).blocked).not.toBe('')
  })

  test('of an old debt needs its reference, and an amount that the server can keep', () => {
    const source: PlanSource = {
      total: 0,
      paid: 0,
      revision: '',
      blocked: '',
      fixed: [],
      isHistorical: false,
      vouchers: [],
    }
    const debt = { amount: LARGEST_DEBT, reference: 'دفتر 12' }
    expect(isReady(source, 'debt', debt)).toBe(true)
    expect(isReady(source, 'debt', { ...debt, amount: LARGEST_DEBT + 1 })).toBe(false)
    expect(isReady(source, 'debt', { ...debt, reference: ' 12 ' })).toBe(false)
    expect(isReady(source, 'debt', { ...debt, amount: 1 })).toBe(false)
  })
})
