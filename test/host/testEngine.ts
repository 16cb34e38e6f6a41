import { randomBytes } from 'node:crypto'
import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { createDevServer, type DevServer } from '../../dev/server/server'
import { SESSION_PATH, type Sender } from '../../host/offline/offlineContext'
import { OfflineEngine } from '../../host/offline/offlineEngine'
import { buildRequestUrl, classifyResponse, failure, requestHeaders } from '../../host/server/httpCore'
import { OfflineDatabase } from '../../host/store/offlineDatabase'
import type { JsonValue, KestavRequest, KestavResponse } from '../../shared/ipc'

/** For tests: an engine whose user is signed in at a development server of its own. */
export class TestEngine {
  engine!: OfflineEngine
  /** Called before a request leaves; what it throws is what became of the request. */
  onSend: (request: KestavRequest) => unknown = () => {}
  private cookie = ''
  private clockAhead = 0
  private readonly stores: OfflineDatabase[] = []

  private constructor(
    readonly server: DevServer,
    private readonly folder: string,
    readonly storeKey: Uint8Array,
  ) {}

  static async start(user = 'zainab.k'): Promise<TestEngine> {
    const folder = await mkdtemp(join(tmpdir(), 'kestav-engine-'))
    const server = await createDevServer({ products: 60, orders: 60 })
    const test = new TestEngine(server, folder, randomBytes(32))
    await test.restart()
    await test.signIn(user)
    return test
  }

  get storeFile(): string {
    return join(this.folder, 'business.sqlite.enc')
  }

  readonly sender: Sender = async (request) => {
    const { method, body, timeoutMs = 20_000 } = request
    const exchange = async () => {
      await this.onSend(request)
      return fetch(buildRequestUrl(this.server.url, request), {
        method,
        headers: { ...requestHeaders(request), cookie: this.cookie },
        body: body === undefined ? undefined : JSON.stringify(body),
        redirect: 'manual',
        signal: AbortSignal.timeout(timeoutMs),
      })
    }
    return exchange().then(
      async (response) =>
        classifyResponse({
          status: response.status,
          location: response.headers.get('location'),
          contentType: response.headers.get('content-type'),
          body: new Uint8Array(await response.arrayBuffer()),
        }),
      failure,
    )
  }

  /** As after an end of the process: memory is lost, the disk is not. */
  async restart(): Promise<void> {
    const store = await OfflineDatabase.open(this.storeFile, this.storeKey)
    this.stores.push(store)
    this.engine = new OfflineEngine(store, this.server.url, this.sender, () => Date.now() + this.clockAhead)
  }

  takeCookieOf(user: string): void {
    this.cookie = this.server.signIn(user)
  }

  async signIn(user: string): Promise<void> {
    this.takeCookieOf(user)
    await this.get(SESSION_PATH)
  }

  pass(milliseconds: number): void {
    this.clockAhead += milliseconds
  }

  get(path: string, query?: KestavRequest['query']): Promise<KestavResponse> {
    return this.engine.request({ method: 'GET', path, ...(query && { query }) })
  }

  post(path: string, body: JsonValue): Promise<KestavResponse> {
    return this.engine.request({ method: 'POST', path, body })
  }

  async close(): Promise<void> {
    await Promise.all(this.stores.map((store) => store.close()))
    await this.server.close()
    await rm(this.folder, { recursive: true, force: true })
  }
}

/** For `onSend`: the server takes too long. */
export const timeout = (): Error => Object.assign(new Error('timeout'), { name: 'NetTimeoutError' })

/** For `server.next`: keeps a request waiting until the test has done what it does meanwhile. */
export function hold(): { wait: Promise<void>; release(): void } {
  let release = () => {}
  const wait = new Promise<void>((resolve) => {
    release = resolve
  })
  return { wait, release: () => release() }
}
