import { expect, test } from 'vitest'
import { killTest, type Operation } from './tmpQuickTest'
import { financeDraft, hrRecord, sale, supplierDraft } from './offlineOperations'

const problems = new Map<string, number>()
const note = (name: string) => (error: unknown) => {
  const text = `${name}: ${String((error as Error).message)
    .slice(0, 150)
    .replace(/\d+/g, 'N')}`
  problems.set(text, (problems.get(text) ?? 0) + 1)
  throw error
}
const watched = (op: Operation): Operation => ({
  ...op,
  send: (user, mark) => op.send(user, mark).catch(note(`${op.name} send`)),
  finish: (user, tell) => op.finish(user, tell).catch(note(`${op.name} finish`)),
})

test('quick', { timeout: 3_600_000 }, async () => {
  const started = Date.now()
  try {
    const figures = await killTest({
      operations: [sale(), supplierDraft, financeDraft(), hrRecord()].map(watched),
      kills: Number(process.env.KILLS ?? 8),
      seed: process.env.KILL_SEED ?? 'kestav',
    })
    console.log(figures, Date.now() - started)
    expect(figures.commands).toBeGreaterThan(0)
  } finally {
    console.log([...problems].sort((a, b) => b[1] - a[1]).slice(0, 25))
  }
})
