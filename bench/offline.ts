// What local data costs, as ratios taken in one run: node scripts/bench.mjs offline
import { createCipheriv, createHash, randomBytes, randomUUID } from 'node:crypto'
import { mkdtemp, rm, writeFile } from 'node:fs/promises'
import { Agent, createServer, request as httpRequest } from 'node:http'
import type { AddressInfo } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import { isMainThread, parentPort, Worker } from 'node:worker_threads'
import { OfflineSnapshot } from '../host/offline/copies/offlineSnapshot'
import { snapshotQuery } from '../host/offline/copies/snapshotQueries'
import { MemoryDatabase } from '../host/store/memoryDatabase'
import { OfflineDatabase } from '../host/store/offlineDatabase'
import type { KestavRequest, KestavResponse } from '../shared/ipc'
import type { Session } from '../shared/session'
import type { SnapshotManifest, SnapshotRecord } from '../shared/snapshot'

const DATASETS = ['products', 'pos-products', 'purchase-products', 'supplier-products'] as const
const RECORDS = 50_000
/**
 * With 50,000 records a data set has 500 pages, so a whole snapshot of four takes 2,000 page
 * requests. The last page starts at 49,900 and names 50,000 as next_cursor, which equals the total
 * in the manifest.
 */
const PAGE = 100
const WORDS = ['غسالة', 'ثلاجة', 'مكواة', 'خلاط', 'مدفأة', 'تلفزيون', 'سماعة', 'شاحن']

/**
 * The same id gives the same record on both threads and in every run. The factor 104,729 shares no
 * divisor with 100,000, so 100,000 ids in a row get different model numbers: id 1 gets 4729, id 2
 * gets 9458.
 */
const product = (id: number): SnapshotRecord => ({
  id,
  name: `${WORDS[(id * 7919) % 8]} ${WORDS[(id * 31) % 8]} موديل ${(id * 104_729) % 100_000}`,
  sku: `SKU-${id}`,
  barcode: String(6_290_000_000_000 + id),
  category: WORDS[id % 8],
  brand: `علامة ${id % 70}`,
  image_url: `/uploads/products/${id}.png`,
  buy_price: 1000 + id,
  sale_price: 1500 + id,
  quantity: id % 90,
  low_stock_threshold: 5,
  stock_state: 'available',
  active: true,
})

const session: Session = {
  user: { id: 1, name: '', username: '', role: null },
  tenant: { id: 1, slug: 'bench', name: null, business_type: '' },
  branch: null,
  roles: [],
  permissions: [],
  session_max_age_seconds: 86_400,
}

/** A server on a thread of its own, each answer after the given time on the road. */
function serve() {
  const records = Array.from({ length: RECORDS }, (_, index) => product(index + 1))
  const server = createServer(async (incoming, response) => {
    let body = ''
    for await (const chunk of incoming) body += chunk
    const url = new URL(incoming.url ?? '', 'http://server')
    const [id = '', dataset = ''] = url.pathname.split('/').slice(-2)
    const delay = Number(incoming.headers['x-delay'])
    if (delay) await wait(delay)
    response.setHeader('content-type', 'application/json')
    // A request with a body gets the manifest for the id it names; one without gets the page that
    // its path and cursor ask for.
    response.end(JSON.stringify(body ? manifest(JSON.parse(body).id) : page(id, dataset, url.searchParams)))
  })
  const page = (id: string, dataset: string, query: URLSearchParams) => {
    const cursor = Number(query.get('cursor'))
    // The rows travel as text inside the JSON, so the digest covers exactly the characters that
    // the receiver gets.
    const rows_json = JSON.stringify(records.slice(cursor, cursor + PAGE))
    const digest = createHash('sha256').update(rows_json).digest('hex')
    return { success: true, id, dataset, cursor, next_cursor: cursor + PAGE, rows_json, digest }
  }
  server.listen(0, '127.0.0.1', () => parentPort?.postMessage((server.address() as AddressInfo).port))
}

const manifest = (id: string): SnapshotManifest => ({
  success: true,
  version: 1,
  id,
  tenant_slug: 'bench',
  user_id: 1,
  branch_id: null,
  branch_scope: 'branch',
  permissions: [],
  started_at: 1,
  captured_at: 1,
  expires_at: Date.now() + 3_600_000,
  datasets: DATASETS.map((name) => ({ name, total: RECORDS, page_size: PAGE, meta: {} })),
})

/** For how many milliseconds the action kept this thread busy, and how long it took. */
async function measure(action: () => Promise<unknown>) {
  // The utilisation covers this thread's event loop alone: waiting for the disk, a timer or the
  // server's thread adds to total but not to busy.
  const before = performance.eventLoopUtilization()
  const start = performance.now()
  await action()
  return { busy: performance.eventLoopUtilization(before).active, total: performance.now() - start }
}
/**
 * Of nine values this is the fifth; an even number gives the upper of the middle two, and none
 * gives 0.
 */
const median = (values: number[]) => values.toSorted((one, other) => one - other)[Math.floor(values.length / 2)] ?? 0

async function smallChange(folder: string) {
  const key = randomBytes(32)
  const store = await OfflineDatabase.open(join(folder, 'store'), key)
  const plain = (await MemoryDatabase.engine())(null)
  // Created here for the plain database only: the insert relies on the store having a table of
  // this name and these two columns by itself.
  const table = 'CREATE TABLE IF NOT EXISTS metadata (key TEXT PRIMARY KEY, value TEXT NOT NULL)'
  plain.run(table)
  const insert = 'INSERT INTO metadata VALUES (?, ?)'
  await store.write(() => {
    for (let id = 0; id < 150_000; id++) {
      const row = [`${id}`, JSON.stringify(product(id))]
      store.run(insert, row)
      plain.run(insert, row)
    }
  })
  /** Serialises before and after, then seals and writes on the spot. */
  async function plainWrite() {
    plain.image()
    // The key column takes no duplicates, so each round needs a key of its own beside the filled
    // ones, 0 to 149999.
    plain.run(insert, [randomUUID(), 'sale'])
    const image = plain.image()
    const cipher = createCipheriv('aes-256-gcm', key, randomBytes(12))
    // Flushing makes this wait until the data is on the disk. That wait does not count as busy,
    // while serialising and encrypting above do, as they run on this thread.
    await writeFile(join(folder, 'plain'), Buffer.concat([cipher.update(image), cipher.final()]), { flush: true })
  }
  const plainTimes: number[] = []
  const ownTimes: number[] = []
  // The two take turns, so a slow spell of the machine and the one row more in each round touch
  // both alike.
  for (let round = 0; round < 9; round++) {
    plainTimes.push((await measure(plainWrite)).busy)
    ownTimes.push((await measure(() => store.write(() => store.run(insert, [randomUUID(), 'sale'])))).busy)
  }
  const size = plain.image().length / 1e6
  await store.close()
  const own = median(ownTimes)
  const other = median(plainTimes)
  // Below 1 the store blocks less than the plain way: 30 ms against 120 ms gives 0.25.
  console.log(
    `a small change in a store of ${size.toFixed()} MB blocks ${own.toFixed()} ms, ` +
      `the plain way ${other.toFixed()} ms: ${(own / other).toFixed(2)}`,
  )
}

async function snapshotDownload(folder: string) {
  // Starts this same module again on a thread, where isMainThread is false and serve() runs.
  const server = new Worker(new URL(import.meta.url))
  const port = await new Promise<number>((resolve) => server.once('message', resolve))
  const agent = new Agent({ keepAlive: true })
  // The bare transfer and the download both send through this, so the delay and the cost of HTTP
  // and of parsing are the same for a request of either.
  const senderAfter = (delay: number) => (request: KestavRequest) =>
    new Promise<KestavResponse>((resolve, reject) => {
      const query = new URLSearchParams(
        Object.entries(request.query ?? {}).map(([name, value]) => [name, `${value}`] as [string, string]),
      )
      const sent = httpRequest(
        { port, agent, method: request.method, path: `${request.path}?${query}`, headers: { 'x-delay': delay } },
        async (response) => {
          const chunks: Buffer[] = []
          for await (const chunk of response) chunks.push(chunk)
          resolve({ ok: true, status: 200, data: JSON.parse(Buffer.concat(chunks).toString()) })
        },
      )
      sent.on('error', reject)
      sent.end(request.body === undefined ? undefined : JSON.stringify(request.body))
    })
  // At 20 ms a request the bare transfer waits at least 40 s in all, as it asks for one page after
  // the other. A download that overlaps its requests can therefore come out below 1.
  for (const delay of [0, 20]) {
    const sender = senderAfter(delay)
    const transfer = await measure(async () => {
      for (const dataset of DATASETS) {
        for (let cursor = 0; cursor < RECORDS; cursor += PAGE) {
          await sender({ method: 'GET', path: `/api/v1/desktop/snapshots/x/${dataset}`, query: { cursor } })
        }
      }
    })
    // A folder for each delay keeps the second download from finding the records of the first.
    const store = await OfflineDatabase.open(join(folder, `snapshot-${delay}`), randomBytes(32))
    const snapshot = new OfflineSnapshot(store, () => ({ id: 'bench', session, verified: 0 }), sender)
    const download = await measure(() => snapshot.download())
    await store.close()
    console.log(
      `a snapshot of ${DATASETS.length * RECORDS} records, server ${delay} ms away, takes ` +
        `${(download.total / 1000).toFixed(1)} s, the bare transfer ${(transfer.total / 1000).toFixed(1)} s: ` +
        (download.total / transfer.total).toFixed(2),
    )
  }
  // The listening thread would keep the process alive, so it has to be ended.
  agent.destroy()
  await server.terminate()
}

function productSearch() {
  const records = Array.from({ length: 100_000 }, (_, index) => product(index + 1))
  const active = { scope: '', id: '', stale: false, manifest: manifest('') }
  const search = (typed: string) =>
    snapshotQuery(
      { active: () => active, rows: () => records },
      { method: 'GET', path: '/inventory/api/products', query: { search: typed, page: 1, page_size: 25 } },
    )
  // The texts range from a word growing letter by letter to the start of every barcode, 62900, and
  // the whole barcode of record 123.
  const times = ['', 'ش', 'شا', 'شاحن', 'شاحن م', 'موديل 99', 'SKU-77', '62900', '6290000000123', 'ث'].map((typed) => {
    const start = performance.now()
    search(typed)
    return performance.now() - start
  })
  const [first = 0, ...others] = times
  console.log(
    `a search among ${records.length} products takes ${median(others).toFixed()} ms, at most ` +
      `${Math.max(...others).toFixed()} ms; the first one ${first.toFixed()} ms`,
  )
}

// Without this check the worker would run the benchmarks again instead of serving.
if (isMainThread) {
  const folder = await mkdtemp(join(tmpdir(), 'kestav-bench-'))
  try {
    productSearch()
    await smallChange(folder)
    await snapshotDownload(folder)
  } finally {
    await rm(folder, { recursive: true, force: true })
  }
} else {
  serve()
}
