import type { KestavRequest, KestavResponse } from '../../shared/ipc'
import type { Session } from '../../shared/session'
import { sha256Json } from '../basics/digest'
import type { OfflineDatabase } from '../store/offlineDatabase'

/** Sends one request to the server that the engine was made for. Never fails. */
export type Sender = (request: KestavRequest) => Promise<KestavResponse>

/** Whose data may be used now: one server, company, user, branch and branch scope. */
export type OfflineContext = {
  /** Names the scope in the store's `scope` columns. */
  id: string
  /** As the server last confirmed it. */
  session: Session
  /** Epoch milliseconds of that confirmation. */
  verified: number
}
export type ContextProvider = () => OfflineContext | null

/** What the command journals get from the engine. */
export type JournalHost = {
  store: OfflineDatabase
  context: ContextProvider
  /** Renews offline access for a session that the server has just confirmed. */
  remember(session: Session): Promise<void>
  /** Ends offline access. */
  deactivate(): Promise<void>
  now(): number
}

export const contextIdentity = (server: string, session: Session): string =>
  sha256Json([
    server,
    session.tenant.slug,
    session.user.id,
    session.branch?.id ?? null,
    session.branch_scope ?? 'branch',
  ])

/** What decides which data the server shows a user; a change makes the saved copies unfit. */
export function rightsOf({ user, permissions, roles, hr_scope_revision }: Session): string {
  return JSON.stringify([[...permissions].sort(), user.role, [...roles].sort(), hr_scope_revision ?? null])
}

export const AUTH_PATH = '/api/v1/desktop/auth'
export const SESSION_PATH = `${AUTH_PATH}/session`
export const SIGN_IN_PATH = `${AUTH_PATH}/login`

/** The server says that nobody is signed in, or that the password must be changed first. */
export const endsSession = (response: KestavResponse): boolean =>
  !response.ok && (response.failure === 'unauthenticated' || response.failure === 'password_change_required')

/** No answer came: the server may or may not have acted. */
export const isConnectivityFailure = (response: KestavResponse): boolean =>
  !response.ok && (response.failure === 'network' || response.failure === 'timeout')

/** An answer with one of these statuses, when it is a plain HTTP failure. */
export const isHttpFailure = (response: KestavResponse, ...statuses: number[]): boolean =>
  !response.ok && response.failure === 'http' && statuses.includes(response.status ?? 0)

/** Says nothing of what was sent: it can go out again once its user has signed in. */
export const wantsSignIn = (response: KestavResponse): boolean => endsSession(response) || isHttpFailure(response, 401)

/** Nobody may go on offline with what this user was shown. */
export const endsAccess = (response: KestavResponse): boolean => wantsSignIn(response) || isHttpFailure(response, 403)
