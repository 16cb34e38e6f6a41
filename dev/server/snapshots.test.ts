import { randomBytes } from 'node:crypto'
import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { buildRequestUrl, classifyResponse, failure, requestHeaders } from '../../host/httpCore'
import type { Sender } from '../../host/offlineContext'
import { OfflineDatabase } from '../../host/offlineDatabase'
import { OfflineEngine } from '../../host/offlineEngine'
import type { KestavRequest } from '../../shared/ipc'
import { createDevServer, type DevServer } from './server'

let server: DevServer
let folder: string
let store: OfflineDatabase
let engine: OfflineEngine

beforeEach(async () => {
  server = await createDevServer({ products: 260, orders: 130 })
  folder = await mkdtemp(join(tmpdir(), 'kestav-snapshot-'))
  store = await OfflineDatabase.open(join(folder, 'store'), randomBytes(32))
  const cookie = server.signIn()
  const sender: Sender = ({ body, ...request }) =>
    fetch(buildRequestUrl(server.url, request), {
      method: request.method,
      headers: { ...requestHeaders({ ...request, body }), cookie },
      body: JSON.stringify(body),
      redirect: 'manual',
    })
      .then(async (reply) =>
        classifyResponse({
          status: reply.status,
          location: reply.headers.get('location'),
          contentType: reply.headers.get('content-type'),
          body: new Uint8Array(await reply.arrayBuffer()),
        }),
      )
      .catch(failure)
  engine = new OfflineEngine(store, server.url, sender)
  await engine.request({ method: 'GET', path: '/api/v1/desktop/auth/session' })
})
afterEach(async () => {
  await store.close()
  await server.close()
  await rm(folder, { recursive: true })
})

/** Every read that the snapshot answers, as the screens ask it. */
const reads: Omit<KestavRequest, 'method'>[] = [
  { path: '/inventory/api/products', query: { page: 2, page_size: 25, sort_field: 'sale_price', sort_dir: 'desc' } },
  { path: '/inventory/api/products', query: { search: 'شاحن', stock: 'available', page: 1 } },
  { path: '/inventory/api/products/7' },
  { path: '/pos/api/products', query: { page: 1, page_size: 24 } },
  { path: '/pos/api/bootstrap' },
  { path: '/pos/search-customer', query: { q: '0770' } },
  { path: '/suppliers/api/page', query: { tab: 'debt', sort: 'balance' } },
  { path: '/suppliers/api/1' },
  { path: '/purchases/api/page', query: { tab: 'unpaid' } },
  { path: '/purchases/api/1' },
  { path: '/orders/data', query: { page_type: 'delivered', page: 1, page_size: 50 } },
  { path: '/orders/api/counts', query: {} },
  { path: '/orders/api/lookups' },
  { path: '/orders/payment-accounts' },
]

test('without the server the screens read what they read with it', async () => {
  await engine.snapshot.download()
  const online = []
  for (const read of reads) online.push(await engine.request({ method: 'GET', ...read }))
  await store.write(() => store.run('DELETE FROM responses'))
  await server.close()
  for (const [index, read] of reads.entries()) {
    const offline = await engine.request({ method: 'GET', ...read })
    expect(offline, read.path).toMatchObject({ ok: true, source: 'offline' })
    expect(offline.data, `${read.path} ${JSON.stringify(read.query)}`).toMatchObject(online[index]?.data as object)
  }
})
