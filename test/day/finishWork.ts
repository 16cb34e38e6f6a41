/*
 * Settles what a desk has left unfinished and compares what its device holds with the server.
 * finishWork goes through the customer and stock journals, then the saved counts, then the offline
 * operations, and throws Broken when one of them can't be settled. The keys it meets there go to
 * deedOf, which knows what the user was told. The two comparisons stand apart from this:
 * compareQuota asks again until the device's stock matches the allocations, and compareCopies
 * reads the same windows with the line up and then down, and leaves it up.
 */
import { setTimeout } from 'node:timers/promises'
import { isDeepStrictEqual } from 'node:util'
import type { Company } from '../../dev/server/company/company'
import { allocationsOf } from '../../dev/server/sales/deviceStock'
import { auditBase } from '../../shared/auditRequests'
import type { AuditLocalStatus } from '../../shared/inventoryAudit'
import type { KestavRequest, KestavResponse } from '../../shared/ipc'
import type { OfflineStatus } from '../../shared/offline'
import { Broken, type Desk, type Told } from './desk'
import { acknowledge, acknowledgeCount } from './work'

type Known = { name: string; told: Told }

/** The user looks into every list of unfinished work, until nothing is left. `deedOf` is asked about all that he finds there. */
export async function finishWork(desk: Desk, deedOf: (key: string) => Known | undefined): Promise<void> {
  for (const journal of [desk.bridge.customerRecovery, desk.bridge.stockRecovery]) {
    const { available, items } = await journal.list()
    if (!available) throw new Broken(`${desk.name}: the saved commands can't be read`)
    for (const { key, refused } of items) {
      // Asked for refused entries as well, and the answer is not used here: the call itself lets
      // the caller see each key.
      deedOf(key)
      // The user has been told, and lets it be.
      if (refused) continue
      const { request, response } = await journal.retry(key)
      await acknowledge(desk, request, response)
      await expectClear(desk, JSON.stringify(request.body), response)
    }
  }
  await sendCounts(desk, deedOf)
  await sendOperations(desk, deedOf)
}

/** What was lost on its way is known now: it has arrived, or it never will. */
async function expectClear(desk: Desk, what: string, reply: KestavResponse) {
  // A refusal settles the matter as well as a success does: 409 is clear, while 401, 503 and a
  // timeout leave it open. An http failure without a status counts as 0, and so as clear.
  const isClear = reply.ok || (reply.failure === 'http' && (reply.status ?? 0) < 500 && reply.status !== 401)
  if (isClear) return
  const { error } = await desk.bridge.offline.status()
  throw new Broken(`${desk.name}: ${what} stays open: ${JSON.stringify(reply)}, ${error}`)
}

async function sendCounts(desk: Desk, deedOf: (key: string) => Known | undefined) {
  const status = await desk.read<{ data: AuditLocalStatus }>(`${auditBase}/local/status`)
  if (!status?.data.available) throw new Broken(`${desk.name}: the saved counts can't be read`)
  for (const item of status.data.items) {
    deedOf(item.key)
    if (item.refused) continue
    const reply = await desk.post(`${auditBase}/local/actions`, { operation: 'retry', key: item.key })
    if (reply.ok) await acknowledgeCount(desk, item.key, reply)
    await expectClear(desk, JSON.stringify(item), reply)
  }
}

async function sendOperations(desk: Desk, deedOf: (key: string) => Known | undefined) {
  const { offline } = desk.bridge
  const refused = ({ operations }: OfflineStatus) => operations.filter(({ status }) => status === 'conflict')
  const toldOf = (id: string) => deedOf(id)?.told
  // What the user was told is refused may go. Any other conflict gets one more try, for he may
  // still count on it.
  for (const { id, canDiscard } of refused(await offline.synchronize())) {
    if (canDiscard && toldOf(id) === 'refused') await offline.discardHR(id)
    else await offline.retry(id)
  }
  // The first status is out of date after the retries and discards, so the conflicts are read
  // afresh before anything more is given up.
  let status = await offline.synchronize()
  if (status.stock?.pendingRequest) status = await offline.resumeStockRequest()
  // Nobody was promised this.
  for (const { id, canDiscard } of refused(status)) {
    // Told 'open' or 'kept', the user knows that it may fail. One told 'queued' or 'saved' is not
    // discarded: it stays among those left and ends in Broken below.
    if (canDiscard && ['open', 'kept'].includes(toldOf(id) ?? '')) status = await offline.discardHR(id)
  }
  for (const { id } of status.operations) deedOf(id)
  const left = status.operations.filter((row) => !['done', 'cancelled'].includes(row.status))
  if (left.length || !status.available) {
    const rows = left.map((row) => `${deedOf(row.id)?.name ?? row.label} ${row.status}: ${row.error}`)
    throw new Broken(`${desk.name}: can't be finished: ${rows.join('; ') || status.error}`)
  }
}

/** Gives what the device holds of the server's stock for its user; the server must have set aside just that. */
export async function compareQuota(desk: Desk, company: Company): Promise<string[]> {
  const problems = async () => {
    const { stock } = await desk.bridge.offline.status()
    return (stock?.rows ?? []).map(({ id, name, available }) => {
      // An allocation the server doesn't have counts as 0 through the default of leftOf. With 8
      // set aside, 3 used and 1 returned, the device must show 4.
      const setAside = leftOf(allocationsOf(company).get(id))
      return { id, problem: available !== setAside && `${available} of ${name} in place of ${setAside}` }
    })
  }
  const deadline = Date.now() + 5_000
  for (;;) {
    const rows = await problems()
    const problem = rows.find((row) => row.problem)?.problem
    if (!problem) return rows.map(({ id }) => id)
    // Looked at after the comparison, so a match found late still passes.
    if (Date.now() > deadline) throw new Broken(`${desk.name}: ${desk.person} may sell ${problem}`)
    // The device takes over what the server says after this.
    await desk.checkSession()
    await setTimeout(100)
  }
}

type Allocation = { quantity: number; used: number; returned: number }
export const leftOf = ({ quantity, used, returned }: Allocation = { quantity: 0, used: 0, returned: 0 }) =>
  quantity - used - returned

/** What the windows show, the same whether the server is there or not. */
const SHOWN: [string, KestavRequest['query']?][] = [
  ['/orders/data', { page: 1, page_size: 50 }],
  ['/pos/api/products', { page: 3, page_size: 100 }],
  ['/pos/search-customer', { q: '077' }],
  ['/orders/payment-accounts'],
  ['/api/finance/meta'],
  ['/hr/api/page', { page: 1, page_size: 100 }],
]

/** Without the line the device goes on showing what the server last showed. */
export async function compareCopies(desk: Desk): Promise<void> {
  const readAll = () => Promise.all(SHOWN.map(([path, query]) => desk.read(path, query)))
  const online = await readAll()
  await desk.changeLine(true)
  const offline = await readAll()
  await desk.changeLine(false)
  // The reads without the line have set isOnline to false; an answer from the server sets it right
  // again.
  await desk.checkSession()
  for (const [index, [path]] of SHOWN.entries()) {
    // A window that gave nothing with the line up is a failure too, or two empty answers would
    // pass as equal.
    const difference = online[index] ? firstDifference(online[index], offline[index]) : 'nothing with it'
    if (difference) throw new Broken(`${desk.name}: without the line ${path} differs: ${difference}`)
  }
}

function firstDifference(shown: unknown, kept: unknown, place = ''): string | null {
  if (isDeepStrictEqual(shown, kept)) return null
  const isRecord = (data: unknown): data is Record<string, unknown> => typeof data === 'object' && data !== null
  if (!isRecord(shown) || !isRecord(kept)) {
    return `${place} is ${JSON.stringify(kept)?.slice(0, 300)} in place of ${JSON.stringify(shown)?.slice(0, 300)}`
  }
  // Keys of both sides are searched, so one missing on either side is found. {a: {b: 1}} against
  // {a: {b: 2}} gives "/a/b is 2 in place of 1".
  const name = Object.keys({ ...shown, ...kept }).find((key) => !isDeepStrictEqual(shown[key], kept[key])) ?? ''
  return firstDifference(shown[name], kept[name], `${place}/${name}`)
}
