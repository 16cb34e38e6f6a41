import { expect, test } from 'vitest'
import { auditCount, newCustomer, stockTransfer } from './journalOperations'
import { killTest } from './killTest'
test('journals', { timeout: 3_600_000 }, async () => {
  const figures = await killTest({ operations: [newCustomer, stockTransfer, auditCount()], kills: Number(process.env.KILLS), seed: process.env.KILL_SEED ?? '' })
  console.log('FIGURES', JSON.stringify(figures))
  expect(figures.commands).toBeGreaterThan(0)
})
