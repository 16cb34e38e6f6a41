import { createServer as createHttpServer, type IncomingMessage, type ServerResponse } from 'node:http'
import { createServer as createHttpsServer } from 'node:https'
import type { AddressInfo } from 'node:net'
import { setTimeout as wait } from 'node:timers/promises'
import type { Company, CompanyOptions } from './company/company'
import { createCompany } from './company/seed'
import { postDueExpenses } from './company/spending'
import { isAllowed } from './company/staff'
import { seedFinance } from './finance/seed'
import { groups } from './groups'
import { seedHr } from './hr/seed'
import { Call } from './http/call'
import { createCertificate } from './http/certificate'
import { Content } from './http/content'
import { Refusal } from './http/refusal'
import { type ReceivedRequest, readRequest } from './http/request'
import { createRouter, type Envelope } from './http/router'
import { runPromotions } from './products/pricing'
import { offerUpdate } from './shell/updates'
import { seedShipping } from './shipping/seed'

/**
 * What goes wrong with a request.
 *
 * ```ts
 * server.next('/orders/payment', { after: 'drop' })         // applied, but its reply is lost
 * server.next('/orders/payment', { before: 503, times: 2 }) // fails twice without doing anything
 * server.next('/pos/create-order', { answer: { status: 409, body: { error: 'نفد المخزون' } } })
 * server.eachRead('/orders/data', { wait: 3000 })           // slow until the test lets go
 * server.eachRead('/orders/data', { session: 'ended' })     // the user has to sign in again
 * ```
 */
export interface Fault {
  /** How many requests it meets; 1 unless given. */
  times?: number
  /** Holds the request for so many milliseconds, or until the promise is settled, before anything else. */
  wait?: number | Promise<unknown>
  /** Does nothing, and then answers this status, cuts the connection or never answers. */
  before?: number | 'drop' | 'hang'
  /** Does what was asked, and then answers this status, cuts the connection or never answers. */
  after?: number | 'drop' | 'hang'
  /** Does nothing and answers this. */
  answer?: Reply
  /** Answers as it does once the session has ended, or when the user must first change the password. */
  session?: 'ended' | 'password'
}

interface Reply {
  status: number
  /** JSON, or a page or file. */
  body?: unknown
  headers?: Record<string, string>
}

export interface DevServerOptions extends CompanyOptions {
  /** A free one unless given. */
  port?: number
  /** Speaks HTTPS, with a certificate made for this run. */
  https?: boolean
}

export interface DevServer {
  /** Without a slash at its end. */
  url: string
  port: number
  /** The PEM text that a client of an HTTPS server has to trust. */
  certificate: string | undefined
  company: Company
  /** The requests seen so far at a path and below it, oldest first. "POST /orders" leaves out other methods. */
  received(path?: string): ReceivedRequest[]
  /** Lets the next request at a path or below it fail. For what is written: the page reads by itself as well. */
  next(path: string, fault: Fault): void
  /**
   * Lets every read at a path or below it fail until the returned function is called, the faults are cleared, or the
   * promise that holds the reads is settled.
   */
  eachRead(path: string, fault: Omit<Fault, 'times'>): () => void
  /** Forgets the faults that no request has met yet. */
  clearFaults(): void
  /** A `Cookie` header that counts as this user's. */
  signIn(username?: string): string
  /** Ends every session. */
  endSessions(): void
  close(): Promise<void>
}

const RECEIVED_LIMIT = 10_000

const redirect = (location: string): Reply => ({ status: 302, headers: { location } })
const refuse = (status: number, error: string, code?: string): Reply => ({
  status,
  body: { ok: false, success: false, error, code },
})
const failure = (status: number) => refuse(status, 'حدث خطأ في خادم KESTAV. أعد المحاولة لاحقاً.')

const envelopes: Record<Envelope, (result: unknown) => unknown> = {
  ok: (result) => ({ ok: true, ...(result as object) }),
  success: (result) => ({ success: true, ...(result as object) }),
  data: (data) => ({ success: true, data }),
  raw: (result) => result,
}

/** Whether a request is meant by "/orders" or "POST /orders/payment". */
function isUnder(request: ReceivedRequest, place: string) {
  const [path = '', method] = place.split(' ').reverse()
  return (!method || method === request.method) && `${request.path}/`.startsWith(path.replace(/\/*$/, '/'))
}

/** Starts a server with a company of its own. Any number of them run side by side. */
export async function createDevServer(options: DevServerOptions = {}): Promise<DevServer> {
  const company = createCompany(options)
  seedFinance(company)
  seedHr(company)
  seedShipping(company)
  const findRoute = createRouter(groups)
  const received: ReceivedRequest[] = []
  let faults: { place: string; fault: Fault; left: number }[] = []

  async function answer(request: ReceivedRequest): Promise<Reply> {
    const found = findRoute(request.method, request.path)
    if (!found) return refuse(404, 'العنصر المطلوب غير موجود أو تم حذفه.')
    const { access, handler, envelope } = found.route
    const session = company.sessions.of(request.headers.cookie)
    if (access !== 'anybody') {
      const user = company.users.find(session?.userId)
      if (!user?.active) return redirect('/login')
      if (user.must_change_password) return redirect('/change-password')
      const permissions = access === 'signed in' ? [] : [access].flat()
      if (permissions.length && !permissions.some((permission) => isAllowed(company, user, permission)))
        return refuse(403, 'ليست لديك صلاحية لهذه العملية.')
    }
    postDueExpenses(company)
    runPromotions(company)
    const call = new Call(company, request, found.parts, session)
    const result = await handler(call)
    return { status: 200, headers: call.replyHeaders, body: envelopes[envelope](result) }
  }

  async function respond(incoming: IncomingMessage, response: ServerResponse) {
    const request = await readRequest(incoming, company)
    received.push(request)
    if (received.length > RECEIVED_LIMIT) received.shift()

    const met = faults.find(({ place }) => isUnder(request, place))
    if (met && --met.left <= 0) faults = faults.filter((fault) => fault !== met)
    const fault = met?.fault ?? {}
    if (fault.wait !== undefined) await (typeof fault.wait === 'number' ? wait(fault.wait) : fault.wait)
    if (fault.session) return send(response, redirect(fault.session === 'ended' ? '/login' : '/change-password'))
    if (fault.answer) return send(response, fault.answer)
    if (fault.before !== undefined) return breakOff(response, fault.before)
    const reply = await answer(request).catch(replyToError)
    if (fault.after !== undefined) return breakOff(response, fault.after)
    // Every answer renews the cookie, as with most servers: one that comes late brings back who has left.
    const renewal = company.sessions.renew(request.headers.cookie)
    send(response, { ...reply, headers: { ...renewal, ...reply.headers } })
  }

  const listener = (incoming: IncomingMessage, response: ServerResponse) => {
    respond(incoming, response).catch((error: unknown) => send(response, replyToError(error)))
  }
  const identity = options.https ? createCertificate() : undefined
  if (identity) offerUpdate(company)
  const http = identity ? createHttpsServer(identity, listener) : createHttpServer(listener)
  await new Promise<void>((resolve, reject) => {
    http.once('error', reject)
    http.listen(options.port ?? 0, '127.0.0.1', resolve)
  })
  const { port } = http.address() as AddressInfo

  return {
    url: `${identity ? 'https' : 'http'}://127.0.0.1:${port}`,
    port,
    certificate: identity?.cert,
    company,
    received: (place = '/') => received.filter((request) => isUnder(request, place)),
    next(place, fault) {
      faults.push({ place, fault, left: fault.times ?? 1 })
    },
    eachRead(path, fault) {
      const held = { place: `GET ${path}`, fault, left: Number.POSITIVE_INFINITY }
      const letGo = () => {
        faults = faults.filter((other) => other !== held)
      }
      faults.push(held)
      if (fault.wait instanceof Promise) fault.wait.then(letGo, letGo)
      return letGo
    },
    clearFaults() {
      faults = []
    },
    signIn(username = 'zainab.k') {
      const user = company.userNamed(username)
      return company.sessions.start(user.id, user.branch_id)
    },
    endSessions: () => company.sessions.endAll(),
    close: () =>
      new Promise((resolve) => {
        http.close(() => resolve())
        http.closeAllConnections()
      }),
  }
}

function replyToError(error: unknown): Reply {
  if (error instanceof Refusal) return refuse(error.status, error.message, error.code)
  // A client that went away while sending is no fault of the server.
  if ((error as NodeJS.ErrnoException)?.code !== 'ECONNRESET') console.error('[dev server]', error)
  return failure(500)
}

function breakOff(response: ServerResponse, how: number | 'drop' | 'hang') {
  if (how === 'drop') response.destroy()
  else if (how !== 'hang') send(response, failure(how))
}

function send(response: ServerResponse, { status, headers, body }: Reply) {
  if (response.destroyed) return
  const { type, body: bytes } =
    body instanceof Content ? body : new Content('application/json; charset=utf-8', JSON.stringify(body) ?? '')
  response.writeHead(status, { ...(bytes.length && { 'content-type': type }), ...headers }).end(bytes)
}
