/*
 * Runs the two long stress tests on the host and checks the figures they hand back. `KILLS` sets
 * the amount of work and stretches the timeouts with it: 5 by default gives 205 s for the first
 * test, 500 gives 2680 s.
 */
import { expect, test } from 'vitest'
import { auditCount, newCustomer, stockTransfer } from './journalOperations'
import { killTest } from './killTest'
import { financeDraft, hrRecord, sale, supplierDraft } from './offlineOperations'
import { severalUsers } from './severalUsers'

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
  // A lost or doubled command makes `killTest` throw, so only an empty run, which would prove
  // nothing, is left to rule out.
  expect(figures.commands).toBeGreaterThan(0)
})

test('however fast users take turns at a device, no command goes out under another name', {
  timeout: 120_000 + kills * 5_000,
}, async () => {
  const { commands, underOtherNames } = await severalUsers({
    turns: kills * 4,
    seed: process.env.KILL_SEED ?? 'kestav',
  })
  if (process.env.KILLS) console.log(`${commands} commands of several users`)
  expect(underOtherNames).toEqual([])
  expect(commands).toBeGreaterThan(0)
})
