import { randomBytes } from 'node:crypto'

const COOKIE = 'kestav_session'

export interface Session {
  userId: number
  /** The branch that the user works in now; null for all branches together. */
  branchId: number | null
  expiresAt: number
}

/** Who is signed in, by the cookie that each client holds. */
export class Sessions {
  private readonly byToken = new Map<string, Session>()

  constructor(
    private readonly now: () => Date,
    readonly maxAgeSeconds = 12 * 3600,
  ) {}

  /** Starts a session and gives its cookie as `name=value`. */
  start(userId: number, branchId: number | null) {
    const token = randomBytes(24).toString('hex')
    this.byToken.set(token, { userId, branchId, expiresAt: this.now().getTime() + this.maxAgeSeconds * 1000 })
    return `${COOKIE}=${token}`
  }

  of(cookieHeader: string | undefined): Session | null {
    const session = this.byToken.get(tokenIn(cookieHeader))
    return session && session.expiresAt > this.now().getTime() ? session : null
  }

  /** Prolongs the session, if there is one, and gives the headers that tell its client. */
  renew(cookieHeader: string | undefined): Record<string, string> {
    const session = this.of(cookieHeader)
    if (!session) return {}
    session.expiresAt = this.now().getTime() + this.maxAgeSeconds * 1000
    return { 'set-cookie': this.lineOf(`${COOKIE}=${tokenIn(cookieHeader)}`) }
  }

  lineOf(cookie: string): string {
    return `${cookie}; Path=/; HttpOnly; SameSite=Lax; Max-Age=${this.maxAgeSeconds}`
  }

  end(cookieHeader: string | undefined) {
    this.byToken.delete(tokenIn(cookieHeader))
  }

  endAll() {
    this.byToken.clear()
  }
}

const tokenIn = (cookieHeader = '') =>
  cookieHeader
    .split('; ')
    .find((cookie) => cookie.startsWith(`${COOKIE}=`))
    ?.slice(COOKIE.length + 1) ?? ''
