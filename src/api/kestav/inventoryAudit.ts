import { z } from 'zod'
import { auditBase } from '../../../shared/auditRequests'
import {
  type AuditAction,
  type AuditLocalStatus,
  type AuditValuation,
  auditLineDetailsSchema,
  auditLocalSchema,
  auditMetaSchema,
  auditReceiptSchema,
  auditSessionPageSchema,
  auditSessionSchema,
  commandSchema,
  historySchema,
  linePageSchema,
  movementSchema,
  preparedAuditSchema,
} from '../../../shared/inventoryAudit'
import type { ReportExportRequest, ReportExportResult } from '../../../shared/reports'
import { desktopBridge, isDesktop } from '../bridge'
import { KestavApiError } from '../errors'
import { type ApiRequest, auditRequest, type RequestBody } from '../request'
import { openServerPage } from '../serverPage'
import { unwrapSuccessData } from './schemas'

export type NewAudit = {
  /** Made once for the attempt. */
  idempotency_key: string
  ledger_kind: 'branch' | 'warehouse'
  location_keys: string[]
  title: string
}
export type AuditLineQuery = {
  q?: string
  location_key?: string
  status?: string
  counted?: boolean
  /** Only exact matches of a code. */
  exact?: boolean
  page?: number
  page_size?: number
}
export type AuditCommand = {
  action: AuditAction
  /** New for each action of the user; the same when the same request is sent again. */
  idempotency_key: string
  [field: string]: RequestBody | undefined
}

const sourcePages = {
  product: (id: number) => `/inventory/report/${id}`,
  purchase: (id: number) => `/purchases/edit/${id}`,
  invoice: (id: number) => `/orders/${id}`,
  branch_transfer: (id: number) => `/inventory/transfers/${id}`,
  warehouse_transfer: () => '/wholesale/transfers',
}
export type AuditSourceKind = keyof typeof sourcePages

function checkId(id: number): void {
  if (!Number.isSafeInteger(id) || id <= 0) throw new KestavApiError('validation')
}

const read = <Data>(subPath: string, data: z.ZodType<Data>, query?: ApiRequest['query']): Promise<Data> =>
  auditRequest({ method: 'GET', path: `${auditBase}${subPath}`, query }, unwrapSuccessData(data))
const send = <Data>(subPath: string, data: z.ZodType<Data>, body: RequestBody): Promise<Data> =>
  auditRequest({ method: 'POST', path: `${auditBase}${subPath}`, body }, unwrapSuccessData(data))

export const inventoryAudit = {
  async openWebsite(id?: number): Promise<void> {
    if (id !== undefined) checkId(id)
    await openServerPage(`/inventory/smart-audit${id === undefined ? '' : `?session=${id}`}`)
  },

  /** Opens the document that a difference or movement comes from. */
  async openSource(kind: AuditSourceKind, id: number): Promise<void> {
    checkId(id)
    await openServerPage(sourcePages[kind](id))
  },

  /** The host's journal; a plain browser has none. */
  async localStatus(): Promise<AuditLocalStatus> {
    if (!isDesktop()) return { available: false, offline: false, prepared_records: 0, items: [] }
    return read('/local/status', auditLocalSchema)
  },
  retryLocal: (key: string) => send('/local/actions', commandSchema, { operation: 'retry', key }),
  discardLocal: (key: string, reason: string) =>
    send('/local/actions', z.object({ discarded: z.literal(true) }), { operation: 'discard', key, reason }),

  /** Fetches lines with their tickets, to be counted without the server. */
  prepareOffline: (id: number, lineIds: number[], idempotency_key: string = crypto.randomUUID()) =>
    send(`/${id}/commands`, preparedAuditSchema, {
      action: 'prepare_offline',
      line_ids: lineIds,
      idempotency_key,
    }),

  async export(id: number, format: ReportExportRequest['format']): Promise<ReportExportResult> {
    if (!isDesktop()) {
      await openServerPage(`${auditBase}/${id}/${format === 'xlsx' ? 'xlsx' : 'print'}`)
      return { saved: false }
    }
    return desktopBridge().reports.export({
      section: 'inventory_audit',
      format,
      title: `جرد المخزون ${id}`,
      query: { period: 'today', audit_id: id },
    })
  },

  meta: () => read('/meta', auditMetaSchema),
  /** An empty status means all. */
  sessions: (page = 1, status = '', pageSize = 25) =>
    read('', auditSessionPageSchema, { page, status, page_size: pageSize }),
  get: (id: number) => read(`/${id}`, auditSessionSchema),

  /** What posting would do to the books. */
  async valuation(id: number): Promise<AuditValuation> {
    const { valuation_review } = await read(`/${id}`, auditSessionSchema, { valuation: true })
    if (!valuation_review) throw new KestavApiError('invalid_response')
    return valuation_review
  },

  create: (audit: NewAudit) => send('', commandSchema, audit),
  lines: (id: number, query: AuditLineQuery = {}) => read(`/${id}/lines`, linePageSchema, query),
  command: (id: number, body: AuditCommand) => send(`/${id}/commands`, auditReceiptSchema(body.action), body),
  detail: (id: number, lineId: number) => read(`/${id}/lines/${lineId}/details`, auditLineDetailsSchema),
  history: (id: number, lineId?: number, page = 1) =>
    read(`/${id}/history`, historySchema, { line_id: lineId || undefined, page }),
  movements: (id: number, lineId: number, beforeId?: number) =>
    read(`/${id}/lines/${lineId}/movements`, movementSchema, { before_id: beforeId || undefined }),
}
