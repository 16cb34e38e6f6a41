import { expect, test } from 'vitest'
import { auditCount, newCustomer, stockTransfer } from './journalOperations'
import { killTest } from './killTest'
import { financeDraft, hrRecord, sale, supplierDraft } from './offlineOperations'

const kills = Number(process.env.KILLS ?? 5)

test('whatever is killed, everything that was done reaches the server once', {
  timeout: 180_000 + kills * 5_000,
}, async () => {
  const figures = await killTest({
    operations: [newCustomer, stockTransfer, auditCount(), sale(), supplierDraft, financeDraft(), hrRecord()],
    kills,
    seed: process.env.KILL_SEED ?? 'kestav',
  })
  if (process.env.KILLS) console.log(`${kills} kills`, figures)
  expect(figures.commands).toBeGreaterThan(0)
})
