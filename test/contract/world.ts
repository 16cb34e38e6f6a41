import type { Company } from '../../dev/server/company/company'
import { createDevServer, type DevServer } from '../../dev/server/server'
import { printPath } from '../../host/documents/printing'
import { reportExportPath } from '../../host/documents/reportExport'
import {
  buildRequestUrl,
  classifyResponse,
  clientHeaders,
  encodeMultipart,
  requestHeaders,
} from '../../host/server/httpCore'
import { auditBase } from '../../shared/auditRequests'
import {
  type KestavFailure,
  type KestavRequest,
  type KestavResponse,
  kestavFormSchema,
  kestavPagePathSchema,
  kestavRequestSchema,
} from '../../shared/ipc'
import { printRequestSchema } from '../../shared/printing'
import { isCustomerCommand, isStockCommand } from '../../shared/recovery'
import { reportExportSchema } from '../../shared/reports'
import type { DesktopBridge } from '../../src/api/bridge'
import { auth } from '../../src/api/kestav/auth'
import { isAuditCommand } from '../../src/api/request'
import { SessionStore } from '../../src/state/session'

/** What the check of one operation works with: a company of its own, and somebody signed in. */
export interface World {
  server: DevServer
  company: Company
  /** Continues as another user; the first one is "zainab.k", who may do everything. */
  signIn(username: string): Promise<void>
  /** The server's pages that were printed or opened, with what they showed. */
  pages: { path: string; text: string }[]
  close(): Promise<void>
}

/** One check for each operation of a group: it calls the operation and looks at what the server made of it. */
export type Contract<Group> = { [operation in keyof Group]: (world: World) => unknown }

const SCOPE = '0'.repeat(64)

/** Starts a server with a small company, and a host that only passes on what the page sends. */
export async function createWorld(): Promise<World> {
  const server = await createDevServer({ products: 90, orders: 130 })
  let cookie = server.signIn()
  const pages: World['pages'] = []

  async function exchange(url: string, init: RequestInit): Promise<KestavResponse> {
    const reply = await fetch(url, { ...init, redirect: 'manual', headers: { ...init.headers, cookie } }).catch(
      () => null,
    )
    if (!reply) return { ok: false, failure: 'network' }
    const setCookie = reply.headers.get('set-cookie')
    if (setCookie) cookie = setCookie.split(';')[0] ?? ''
    return classifyResponse({
      status: reply.status,
      location: reply.headers.get('location'),
      contentType: reply.headers.get('content-type'),
      body: new Uint8Array(await reply.arrayBuffer()),
    })
  }

  const send = ({ method, ...request }: KestavRequest) =>
    exchange(buildRequestUrl(server.url, request), {
      method,
      headers: requestHeaders({ method, ...request }),
      body: request.body === undefined ? undefined : JSON.stringify(request.body),
    })

  async function openPage(path: string): Promise<void> {
    const reply = await fetch(server.url + path, { redirect: 'manual', headers: { cookie } })
    const text = await reply.text()
    if (reply.status !== 200) throw new Error(`${path} answered ${reply.status}: ${text}`)
    pages.push({ path, text })
  }

  /** Commands whose confirmation the page has not acknowledged yet, by their key. */
  const journal = new Map<string, KestavRequest>()
  async function sendCommand(key: string, request: KestavRequest): Promise<KestavResponse> {
    journal.set(key, request)
    const reply = await send(request)
    return reply.ok ? { ...reply, customerCommandScope: SCOPE } : reply
  }

  async function request(sent: KestavRequest): Promise<KestavResponse> {
    const checked = kestavRequestSchema.safeParse(sent)
    if (!checked.success) return refused(checked.error.message)
    const { data } = checked
    if (data.path.startsWith(`${auditBase}/local/`)) return { ok: true, status: 200, data: { success: true } }
    if (isAuditCommand(data)) {
      const reply = await send(data)
      return reply.ok ? { ...reply, auditCommandScope: SCOPE, auditCommandPath: data.path } : reply
    }
    if (!isCustomerCommand(data) && !isStockCommand(data)) return send(data)
    const { idempotency_key, operation_id } = Object(data.body) as Record<string, unknown>
    return sendCommand(String(idempotency_key ?? operation_id), data)
  }

  const recovery: DesktopBridge['stockRecovery'] = {
    list: async () => ({
      available: true,
      items: [...journal].map(([key, request]) => ({ key, request, created: 0, state: 'uncertain' })),
    }),
    async retry(key) {
      const request = journal.get(key)
      if (!request) throw new Error('no such command')
      return { request, response: await sendCommand(key, request) }
    },
    acknowledge: async ({ key }) => void journal.delete(key),
  }

  const bridge = {
    kestav: {
      request,
      async submitForm(sent) {
        const checked = kestavFormSchema.safeParse(sent)
        if (!checked.success) return refused(checked.error.message)
        const { body, contentType } = encodeMultipart(checked.data)
        return exchange(server.url + sent.path, {
          method: 'POST',
          headers: { ...clientHeaders(), 'content-type': contentType },
          body: new Uint8Array(body),
        })
      },
      clearSession: async () => {
        cookie = ''
      },
    },
    config: {
      get: async () => ({ serverUrl: server.url, lastTenantSlug: null, lastUsername: null, appVersion: '' }),
      setServer: async (serverUrl) => ({ serverUrl, lastTenantSlug: null, lastUsername: null, appVersion: '' }),
      rememberIdentity: async () => ({
        serverUrl: server.url,
        lastTenantSlug: null,
        lastUsername: null,
        appVersion: '',
      }),
    },
    print: { open: (request) => openPage(printPath(printRequestSchema.parse(request))) },
    reports: {
      async export(request) {
        const path = reportExportPath(reportExportSchema.parse(request))
        await openPage(path)
        return { saved: true, path }
      },
    },
    app: { openInKestav: (path) => openPage(kestavPagePathSchema.parse(path)) },
    customerRecovery: recovery,
    stockRecovery: recovery,
  } satisfies { [group in keyof DesktopBridge]?: Partial<DesktopBridge[group]> }
  globalThis.kestavDesktop = bridge as unknown as DesktopBridge

  const signIn = async (username: string) => {
    cookie = server.signIn(username)
    SessionStore.getState().signedIn(await auth.session())
  }
  await signIn('zainab.k')
  return { server, company: server.company, signIn, pages, close: server.close }
}

const refused = (detail: string): KestavFailure => ({ ok: false, failure: 'refused', detail })
