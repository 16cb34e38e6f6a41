/*
 * Restores one backup several times while four loops go on saving vouchers and reading through the
 * same gate. The backup is made while two commands wait unsent, and these are sent right after it,
 * so each restore brings back work that the server already has. At the end, the server's vouchers
 * must match the confirmed ones exactly, and the note must be there once.
 */
import { randomUUID } from 'node:crypto'
import { join } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import { expect, test, vi } from 'vitest'
import { vouchersOf } from '../../dev/server/finance/vouchers'
import { hrOf } from '../../dev/server/hr/records'
import { createDevServer } from '../../dev/server/server'
import { createGate } from '../../host/bridge/gate'
import { createHandlers } from '../../host/bridge/handlers'
import { SESSION_PATH, SIGN_IN_PATH } from '../../host/offline/offlineContext'
import { flushOfflineWrites } from '../../host/offline/offlineRuntime'
import { setServerUrl } from '../../host/system/config'
import { protectWindow } from '../../host/system/lifecycle'
import { Work } from '../../host/system/work'
import { openCookies } from '../../platform/cookies'
import { createServerSession } from '../../platform/serverSession'
import type { KestavRequest, KestavResponse } from '../../shared/ipc'
import type { OfflineStatus } from '../../shared/offline'
import { testDesktop, testUserData } from '../host/testDesktop'

const PASSWORD = 'كلمة حماية طويلة'
const RESTORES = 3

test('restored again and again while the page goes on working, nothing is lost and nothing done twice', async () => {
  vi.spyOn(console, 'log').mockImplementation(() => {})
  const data = await testUserData()
  const server = await createDevServer({ products: 60, orders: 20 })
  const { desktop, answers } = testDesktop()
  const cookies = await openCookies(join(data.folder, 'session'), desktop.secrets)
  desktop.session = createServerSession(cookies, () => 0)
  await setServerUrl(server.url)
  // Protection, handlers and gate share this one instance, so that work begun through one is seen
  // by the others.
  const work = new Work()
  const protection = protectWindow(desktop.main, desktop.dialogs, {
    isBusy: () => work.isRunning,
    flush: flushOfflineWrites,
  })
  const gate = createGate(createHandlers(desktop, protection, work), {
    work,
    isLeaving: protection.leaving,
    isTrusted: () => true,
  })
  const call = (group: string, method: string, argument?: unknown) =>
    gate(group, method, argument, { pageId: '', topFrame: true, url: '' })
  const request = (sent: KestavRequest) => call('kestav', 'request', sent) as Promise<KestavResponse>
  const offline = (method: string) => call('offline', method) as Promise<OfflineStatus>

  // Holds the notes of confirmed vouchers only; a save that was refused or failed is not expected
  // on the server.
  const sent: string[] = []
  async function save(): Promise<void> {
    const notes = `سند ${randomUUID()}`
    const body = {
      operation: 'voucher.create',
      idempotency_key: randomUUID(),
      category: 'other_income',
      amount: 1_000,
      treasury_account_id: 1,
      branch_id: 1,
      transaction_date: '2026-01-05',
      notes,
    }
    // While a backup is restored, the host takes nothing: the page says so, and the user presses again.
    const reply = await request({ method: 'POST', path: '/api/finance/commands', body }).catch(() => null)
    if (reply?.ok) sent.push(notes)
  }

  const { slug: tenant_slug, password } = server.company
  await request({ method: 'POST', path: SIGN_IN_PATH, body: { tenant_slug, username: 'zainab.k', password } })
  // The backup holds something of everything: lists, a quota, and work that has yet to be sent.
  await call('offline', 'downloadSnapshot')
  // The lists are fetched while the server still answers, before the faults below are set.
  await request({ method: 'GET', path: '/api/finance/meta' })
  await call('offline', 'reserveStock', [{ product_id: 1, qty: 2 }])
  // Two faults for two commands: the voucher and the note are both dropped before the server acts
  // on them, so both wait on the device, which gives the `pending: 2` below.
  server.next('POST /', { before: 'drop', times: 2 })
  await save()
  const note = { id: randomUUID(), action: 'resource.record', payload: { person_id: 1, kind: 'note', title: 'ملاحظة' } }
  await request({ method: 'POST', path: '/hr/api/commands', body: note })
  expect(await offline('status')).toMatchObject({ pending: 2 })
  answers.file = join(data.folder, 'a.kestavbackup')
  expect(await call('backup', 'export', PASSWORD)).toEqual({ saved: true })
  // Empties the queue after the export. The backup is now behind the server, and sending its two
  // entries again must not do them twice.
  await offline('synchronize')

  let isOver = false
  const repeat = async (task: () => Promise<unknown>, pauseMs: number) => {
    while (!isOver) {
      await task()
      await wait(pauseMs)
    }
  }
  const load = [
    repeat(save, 40),
    repeat(() => request({ method: 'GET', path: '/orders/data' }), 0),
    repeat(() => request({ method: 'GET', path: SESSION_PATH }), 10),
    repeat(() => offline('status'), 10),
  ]
  // Presses the restore button wherever a dialog offers it, and the first button in any other
  // dialog.
  answers.box = async ({ buttons }) => Math.max(0, buttons.indexOf('استعادة النسخة'))
  try {
    // Only a restore that went through counts, so the loop runs until there have been `RESTORES`
    // of them, however many tries that takes.
    for (let restored = 0; restored < RESTORES; ) {
      // What the last backup brought back goes first.
      await offline('synchronize')
      const outcome = await call('backup', 'restore', PASSWORD)
      if ((outcome as { restored: boolean }).restored) restored++
      // A save was under way: the user waits and tries again.
      else await wait(5)
    }
  } finally {
    // Must be set before the wait, as the loops end only when they see it; in `finally`, so that
    // they also stop when a restore throws.
    isOver = true
    await Promise.all(load)
  }

  expect(await offline('synchronize')).toMatchObject({ available: true, pending: 0, conflicts: 0, error: null })
  const arrived = vouchersOf(server.company).rows.map(({ notes }) => notes)
  // The save before the backup accounts for one at most, so the others were confirmed while the
  // restores went on.
  expect(sent.length).toBeGreaterThan(1)
  // Comparing sorted lists instead of sets shows both a missing voucher and a doubled one. The
  // prefix leaves out vouchers that this test did not make.
  expect(arrived.filter((notes) => notes.startsWith('سند ')).sort()).toEqual(sent.sort())
  expect(hrOf(server.company).resources.rows.filter(({ detail }) => detail.title === 'ملاحظة')).toHaveLength(1)
  // Writes still under way must end before their folder is removed.
  await Promise.all([flushOfflineWrites(), cookies.flush()])
  await server.close()
  await data.remove()
})
