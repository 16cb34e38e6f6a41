import { z } from 'zod'
import { type KestavRequest, type KestavResponse, uuidSchema } from './ipc'

/** Closes a journalled command that the server has confirmed. */
export const commandAcknowledgementSchema = z.strictObject({
  key: uuidSchema,
  path: z.string().max(300),
  scope: z.string().regex(/^[0-9a-f]{64}$/),
})
export type CommandAcknowledgement = z.infer<typeof commandAcknowledgementSchema>

export type SavedCommand = {
  key: string
  request: KestavRequest
  created: number
  state: 'confirmed' | 'uncertain'
  /** The server refused the last re-send: a new command for the same target may replace this one. */
  refused?: true
}
export type RecoveryCommandList = { available: boolean; items: SavedCommand[]; error?: string }
export type RecoveryRetryResult = { request: KestavRequest; response: KestavResponse }

/** A path may be sent percent-escaped; the server decodes it, so the test does too. */
function commandPath(request: Pick<KestavRequest, 'method' | 'path'>): string | null {
  if (request.method !== 'POST') return null
  try {
    return decodeURIComponent(request.path)
  } catch {
    return request.path
  }
}

const CUSTOMERS = '/api/v1/desktop/customers'
/** Changes a customer's file, debts or instalments: journalled before it is sent. */
export function isCustomerCommand(request: Pick<KestavRequest, 'method' | 'path'>): boolean {
  const path = commandPath(request)
  return path !== null && (path === CUSTOMERS || path.startsWith(`${CUSTOMERS}/`))
}

/** Moves stock, writes it off or changes where it may lie: journalled before it is sent. */
export function isStockCommand(request: Pick<KestavRequest, 'method' | 'path'>): boolean {
  return commandPath(request)?.startsWith('/api/v1/desktop/stock-operations/') ?? false
}

export const AUDIT_BASE = '/api/v1/desktop/inventory-audits'
const AUDIT_PATH = new RegExp(
  `^${AUDIT_BASE}(?:/(?:meta|local/status|local/actions|\\d+(?:/(?:commands|lines|history|lines/\\d+/(?:details|movements)))?))?$`,
)
/** The inventory audit's reads and commands all go through its journal; its printed reports do not. */
export const isAuditPath = (path: string): boolean => AUDIT_PATH.test(path)
