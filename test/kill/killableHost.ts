import { type ChildProcess, fork } from 'node:child_process'
import { mkdir, mkdtemp, readFile, rename, rm, stat, symlink } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { build } from 'esbuild'
import type { DevServer } from '../../dev/server/server'
import { SIGN_IN_PATH } from '../../host/offline/offlineContext'
import { type Bridge, operations } from '../../shared/channels'
import type { KestavRequest } from '../../shared/ipc'
import type { Answer, Call, Surroundings } from './hostProcess'

const root = join(import.meta.dirname, '..', '..')

/** What a call fails with when the host goes before it has answered. */
export const HOST_KILLED = 'the host was killed'

/** A host in a process of its own, which can be killed at any moment and started again on the same files. */
export class KillableHost {
  /** As the page has it. Calls that a kill cuts off fail; those made while the host starts wait. */
  readonly bridge = bridgeOver((group, method, argument) => this.call(group, method, argument))
  private running: Promise<ChildProcess>
  private readonly waiting = new Map<number, { resolve(value: unknown): void; reject(error: Error): void }>()
  private lastCall = 0
  /** The store file that another program holds. */
  private held: string | undefined
  private awaited: { call: number; made(): void } | undefined

  private constructor(
    readonly folder: string,
    private readonly env: Record<string, string>,
  ) {
    this.running = this.start()
  }

  /** `more`: what else the host finds in its environment. */
  static async start(serverUrl: string, more: Record<string, string> = {}): Promise<KillableHost> {
    const folder = await mkdtemp(join(tmpdir(), 'kestav-kill-'))
    // The packages stay where they are.
    await symlink(join(root, 'node_modules'), join(folder, 'node_modules'), 'junction')
    await build({
      entryPoints: [join(import.meta.dirname, 'hostProcess.ts')],
      outfile: join(folder, 'host.mjs'),
      bundle: true,
      platform: 'node',
      target: 'node20',
      format: 'esm',
      // One file starts faster; this package looks for its own files beside itself.
      external: ['@sqlite.org/sqlite-wasm'],
      loader: { '.page.js': 'text' },
      define: { PACKAGED: 'false', APP_VERSION: '"0.0.0"', DEFAULT_SERVER_URL: '""' },
    })
    return new KillableHost(folder, {
      KESTAV_USER_DATA_DIR: join(folder, 'data'),
      KESTAV_SERVER_URL: serverUrl,
      ...more,
    })
  }

  /** Tries until it has worked: the host may be killed, or its disk full. */
  async signIn({ company }: DevServer, username: string): Promise<void> {
    const body = { tenant_slug: company.slug, username, password: company.password }
    const login: KestavRequest = { method: 'POST', path: SIGN_IN_PATH, body }
    while (!(await this.bridge.kestav.request(login).catch(() => null))?.ok);
  }

  /** Waits until the page has made so many more calls. */
  calls(count: number): Promise<void> {
    return new Promise((made) => {
      this.awaited = { call: this.lastCall + count, made }
    })
  }

  /**
   * Power cut: nothing that the process still wanted to do happens. During this start another program may hold the store,
   * which can't be read then.
   */
  async restart({ isStoreHeld = false } = {}): Promise<void> {
    const killed = await this.running
    const restarted = new Promise<ChildProcess>((resolve, reject) => {
      killed.once('exit', () =>
        this.holdStore(isStoreHeld)
          .then(() => this.start())
          .then(resolve, reject),
      )
    })
    this.running = restarted
    killed.kill('SIGKILL')
    await restarted
  }

  private async holdStore(isHeld: boolean): Promise<void> {
    if (this.held) {
      await rm(this.held, { recursive: true })
      await rename(`${this.held}.held`, this.held)
    }
    this.held = undefined
    if (!isHeld) return
    const directory = join(this.folder, 'data', 'offline')
    const pointer = await readFile(join(directory, 'current.json'), 'utf8').catch(() => null)
    const file = join(directory, pointer ? JSON.parse(pointer).file : 'business.sqlite.enc')
    // In its place stands something that nobody can read.
    await rename(file, `${file}.held`).catch(() => {})
    if (await stat(`${file}.held`).catch(() => null)) {
      await mkdir(file)
      this.held = file
    }
  }

  fillDisk(milliseconds: number): Promise<void> {
    return this.change({ fullDiskMs: milliseconds })
  }

  async change(surroundings: Surroundings): Promise<void> {
    const child = await this.running
    child.send({ surroundings })
  }

  async close(): Promise<void> {
    const child = await this.running
    const ended = new Promise((resolve) => child.once('exit', resolve))
    child.kill('SIGKILL')
    await ended
    await rm(this.folder, { recursive: true, force: true })
  }

  private async start(): Promise<ChildProcess> {
    const child = fork(join(this.folder, 'host.mjs'), {
      env: { ...process.env, ...this.env },
      execArgv: [],
      serialization: 'advanced',
      stdio: ['ignore', 'ignore', 'inherit', 'ipc'],
    })
    child.on('message', ({ id, value, error }: Answer) => {
      const call = this.waiting.get(id)
      this.waiting.delete(id)
      if (error === undefined) call?.resolve(value)
      else call?.reject(new Error(error))
    })
    child.once('exit', () => {
      for (const { reject } of this.waiting.values()) reject(new Error(HOST_KILLED))
      this.waiting.clear()
    })
    await new Promise<void>((resolve, reject) => {
      child.once('spawn', resolve)
      child.once('error', reject)
    })
    return child
  }

  private async call(group: string, method: string, argument: unknown): Promise<unknown> {
    const child = await this.running
    const id = ++this.lastCall
    if (id === this.awaited?.call) this.awaited.made()
    return new Promise((resolve, reject) => {
      this.waiting.set(id, { resolve, reject })
      child.send({ id, group, method, argument } satisfies Call, (error) => error && reject(error))
    })
  }
}

function bridgeOver(call: (group: string, method: string, argument: unknown) => Promise<unknown>): Bridge {
  const groups = Object.entries(operations).map(([group, methods]) => [
    group,
    Object.fromEntries(
      Object.entries(methods).map(([method, { fields }]: [string, { fields?: readonly string[] }]) => [
        method,
        (...values: unknown[]) => {
          const argument = fields ? Object.fromEntries(fields.map((field, index) => [field, values[index]])) : values[0]
          return call(group, method, argument)
        },
      ]),
    ),
  ])
  return Object.fromEntries(groups)
}
