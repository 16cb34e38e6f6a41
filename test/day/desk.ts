import { SESSION_PATH, SIGN_IN_PATH } from '../../host/offline/offlineContext'
import type { Bridge } from '../../shared/channels'
import type { JsonValue, KestavRequest, KestavResponse } from '../../shared/ipc'
import { type CommandKind, fateOf } from '../../shared/refusals'
import { type Session, sessionEnvelopeSchema } from '../../shared/session'
import { HOST_KILLED, type KillableHost } from '../kill/killableHost'

/**
 * What the page tells the user of a command. `open`: it may have been carried out. `kept`: the same, but the device has it,
 * and finds out.
 */
export type Told = 'saved' | 'queued' | 'refused' | 'open' | 'kept'

/** For a server that hangs. In earnest it takes half a minute and more. */
const SHORT_PATIENCE_MS = 2_500

/** Against the promise, whatever the trouble. */
export class Broken extends Error {}

export const ALL_BRANCHES = 0

export type Account = { id: number; type: string; branch_id: number | null }

/** A device with its host, what its page shows, and who sits there. */
export class Desk {
  readonly bridge: Bridge
  /** Whom the page shows as signed in, and where. */
  session: Session | null = null
  /** Who signed in last and has not signed out. Nobody else may come up here. */
  person: string | null = null
  /** The page knows that the server is away. */
  isOnline = true
  /** Another page, or another user on it: the forms of the last one are gone. */
  turn = 0
  private isLineDown = false
  private isPatient = true
  /** What waits in it can't be seen until the next start. */
  isStoreHeld = false
  /** For the log. */
  lastFailure = ''
  private fullUntil = 0
  /** The answer to a change of branch was lost. */
  private isMoving = false

  constructor(
    readonly name: string,
    readonly host: KillableHost,
  ) {
    this.bridge = host.bridge
  }

  get branch(): number {
    return this.session?.branch?.id ?? ALL_BRANCHES
  }

  /** As the page sends it, with what it concludes from the answer. */
  async ask(request: KestavRequest): Promise<KestavResponse> {
    const { turn } = this
    const reply = await this.bridge.kestav.request(request).catch((error): KestavResponse => {
      return { ok: false, failure: 'invalid_response', detail: String(error) }
    })
    if (!reply.ok) this.lastFailure = JSON.stringify(reply)
    if (turn !== this.turn) return reply
    if (reply.ok) this.isOnline = reply.source !== 'offline'
    else if (reply.failure === 'network' || reply.failure === 'timeout') this.isOnline = false
    else if (endsSession(reply)) this.showSignIn()
    return reply
  }

  async read<Data>(path: string, query?: KestavRequest['query']): Promise<Data | null> {
    const reply = await this.ask({ method: 'GET', path, ...(query && { query }) })
    return reply.ok ? (reply.data as Data) : null
  }

  /** The accounts that take money here. Those of another branch must never stand among them. */
  async accounts(): Promise<Account[]> {
    const { turn, branch, isMoving } = this
    const { accounts = [] } = (await this.read<{ accounts: Account[] }>('/orders/payment-accounts')) ?? {}
    const isSame = turn === this.turn && branch === this.branch && !isMoving && !this.isMoving
    if (isSame && branch !== ALL_BRANCHES && accounts.some(({ branch_id }) => branch_id !== branch)) {
      throw new Broken(`${this.name}: branch ${branch} shows the accounts of another one`)
    }
    return accounts
  }

  post(path: string, body: JsonValue): Promise<KestavResponse> {
    return this.ask({ method: 'POST', path, body })
  }

  private showSignIn() {
    this.session = null
    this.turn++
  }

  async signIn(username: string, { slug, password }: { slug: string; password: string }): Promise<boolean> {
    const body = { tenant_slug: slug, username, password }
    const reply = await this.post(SIGN_IN_PATH, body)
    const session = reply.ok && sessionEnvelopeSchema.parse(reply.data)
    if (!session) return false
    this.showSignIn()
    this.person = username
    this.show(session)
    return true
  }

  async signOut(): Promise<void> {
    await this.post('/api/v1/desktop/auth/logout', {})
    await this.bridge.kestav.clearSession()
    this.person = null
    this.showSignIn()
  }

  /** At the start, after a change of branch, and now and then. */
  async checkSession(): Promise<void> {
    const { turn } = this
    const reply = await this.ask({ method: 'GET', path: SESSION_PATH })
    if (turn !== this.turn || !reply.ok) return
    const { isMoving } = this
    this.show(sessionEnvelopeSchema.parse(reply.data))
    // Only the server knows where a lost change of branch has led.
    this.isMoving = isMoving && reply.source === 'offline'
  }

  private show(session: Session) {
    const { username } = session.user
    if (username !== this.person) {
      throw new Broken(`${this.name}: ${username} is signed in, and ${this.person ?? 'nobody'} should be`)
    }
    const isElsewhere = this.session !== null && this.session.branch?.id !== session.branch?.id
    if (isElsewhere && !this.isMoving) throw new Broken(`${this.name}: the branch has changed by itself`)
    this.session = session
    this.isMoving = false
  }

  async switchBranch(branch: number): Promise<void> {
    this.isMoving = true
    const view_all = branch === ALL_BRANCHES
    const reply = await this.post('/api/v1/desktop/branches/switch', {
      view_all,
      ...(!view_all && { branch_id: branch }),
    })
    if (reply.ok) await this.checkSession()
  }

  /** A new page, as after a start. */
  async load(): Promise<void> {
    this.showSignIn()
    this.isMoving = true
    await this.checkSession()
  }

  async changeLine(isDown: boolean): Promise<void> {
    this.isLineDown = isDown
    await this.host.change({ isLineDown: isDown })
  }

  async fillDisk(fullDiskMs: number): Promise<void> {
    this.fullUntil = Date.now() + fullDiskMs
    await this.host.change({ fullDiskMs })
  }

  /** Nothing can be written down, or could until a moment ago. */
  get isDiskFull(): boolean {
    return Date.now() < this.fullUntil + 100
  }

  async bePatient(isPatient: boolean): Promise<void> {
    this.isPatient = isPatient
    await this.host.change({ patienceMs: isPatient ? Number.POSITIVE_INFINITY : SHORT_PATIENCE_MS })
  }

  async restart(isStoreHeld = false): Promise<void> {
    this.showSignIn()
    this.isStoreHeld = isStoreHeld
    await this.host.restart({ isStoreHeld })
    await this.changeLine(this.isLineDown)
    await this.bePatient(this.isPatient)
    await this.load()
  }
}

const endsSession = (reply: KestavResponse) =>
  !reply.ok && (['unauthenticated', 'password_change_required'].includes(reply.failure) || reply.status === 401)

/** What the page says of a command's answer; of a repeat, it holds for the earlier attempts, too. */
export function toldOf(reply: KestavResponse, kind: CommandKind, isRepeat: boolean): Told {
  if (reply.ok) return reply.source === 'offline' ? 'queued' : 'saved'
  if (fateOf(reply, kind, isRepeat) === 'denied') return 'refused'
  return kind === 'kept' && !reply.source && !reply.detail?.includes(HOST_KILLED) ? 'kept' : 'open'
}
