import { randomBytes } from 'node:crypto'
import fs from 'node:fs'
import { copyFile, mkdtemp, rm } from 'node:fs/promises'
import { syncBuiltinESMExports } from 'node:module'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { KestavRequest, KestavResponse } from '../../shared/ipc'
import { buildRequestUrl, classifyResponse, failure, requestHeaders } from '../httpCore'
import { OfflineDatabase } from '../offlineDatabase'
import { OfflineEngine } from '../offlineEngine'
import { Refusal } from '../refusal'

const never = new Promise<never>(() => {})
const { open } = fs.promises
let full = new Set<string>()
fs.promises.open = (async (path: string, ...rest: unknown[]) => {
  if ([...full].some((f) => String(path).startsWith(f))) throw Object.assign(new Error('no space'), { code: 'ENOSPC' })
  return (open as Function)(path, ...rest)
}) as typeof open
syncBuiltinESMExports()

class Life {
  dead = false
  dying: ((e: Error) => void)[] = []
  died = new Promise<never>((_, reject) => this.dying.push(reject))
  engine!: OfflineEngine
  constructor(readonly file: string, readonly url: string, readonly cookie: string) {
    this.died.catch(() => {})
  }
  send = async (request: KestavRequest): Promise<KestavResponse> => {
    if (this.dead) return never
    const { method, body, timeoutMs = 20_000 } = request
    const reply = await fetch(buildRequestUrl(this.url, request), {
      method,
      headers: { ...requestHeaders(request), cookie: this.cookie },
      body: body === undefined ? undefined : JSON.stringify(body),
      redirect: 'manual',
      signal: AbortSignal.timeout(timeoutMs),
    }).then(
      async (response) =>
        classifyResponse({
          status: response.status,
          location: response.headers.get('location'),
          contentType: response.headers.get('content-type'),
          body: new Uint8Array(await response.arrayBuffer()),
        }),
      failure,
    )
    return this.dead ? never : reply
  }
  async open(key: Uint8Array) {
    this.engine = new OfflineEngine(await OfflineDatabase.open(this.file, key), this.url, this.send)
  }
  async gateway(request: KestavRequest): Promise<KestavResponse> {
    let answered: KestavResponse | undefined
    try {
      return await this.engine.request(request, async (sent) => {
        answered = await this.send(sent)
        return answered
      })
    } catch (error) {
      if (error instanceof Refusal) return { ok: false, failure: 'http', status: 409, data: { error: error.message } }
      return answered ?? this.send(request)
    }
  }
}

export class QuickHost {
  life!: Promise<Life>
  n = 0
  constructor(readonly folder: string, readonly url: string, readonly cookie: string, readonly key: Uint8Array) {}
  static async start(url: string, cookie: string) {
    const host = new QuickHost(await mkdtemp(join(tmpdir(), 'kestav-quick-')), url, cookie, randomBytes(32))
    host.life = host.begin(null)
    await host.life
    return host
  }
  async begin(old: Life | null) {
    const file = join(this.folder, `store${++this.n}`)
    if (old) await copyFile(old.file, file)
    const life = new Life(file, this.url, this.cookie)
    await life.open(this.key)
    return life
  }
  async restart() {
    const old = await this.life
    old.dead = true
    full.delete(old.file)
    this.life = this.begin(old)
    for (const reject of old.dying) reject(new Error('killed'))
    await this.life
    setTimeout(() => old.engine.store.close().then(() => rm(old.file, { force: true })).catch(() => {}), 3_000)
  }
  async fillDisk(ms: number) {
    const life = await this.life
    full.add(life.file)
    setTimeout(() => full.delete(life.file), ms)
  }
  async close() {
    const old = await this.life
    old.dead = true
    await rm(this.folder, { recursive: true, force: true })
  }
  count = 0
  awaited: { at: number; made(): void } | undefined
  calls(n: number) {
    return new Promise<void>((made) => { this.awaited = { at: this.count + n, made } })
  }
  private run<T>(task: (life: Life) => Promise<T> | T, what = ''): Promise<T> {
    if (++this.count === this.awaited?.at) this.awaited.made()
    const text = what
    return this.life.then((life) => {
      const timer = setTimeout(() => {
        const st = life.engine.store as any
        console.log('STUCK', text, life.dead, life.file, { saving: st.saving, changes: st.changes.length, delayed: !!st.delayed, dur: st.saveDuration, syncing: life.engine.isSyncing, busy: (life.engine.stock as any).isBusy })
      }, 15_000)
      return Promise.race([life.died, Promise.resolve().then(() => task(life))]).finally(() => clearTimeout(timer))
    })
  }
  bridge = {
    kestav: { request: (r: KestavRequest) => this.run((l) => l.gateway(r), JSON.stringify(r).slice(0, 200)) },
    offline: new Proxy({}, {
      get: (_, name: string) => (a: never, b: never) =>
        this.run(async ({ engine }) => {
          if (name === 'reserveStock') return engine.manageStock('reserve', a)
          if (name === 'returnStock') return engine.manageStock('return')
          if (name === 'resumeStockRequest') return engine.manageStock('resume')
          return (engine as any)[name](a, b)
        }, name),
    }),
  } as any
}
