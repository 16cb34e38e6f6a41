import { z } from 'zod'
import { auditPath } from './auditRequests'
import { type KestavRequest, type KestavResponse, uuidSchema } from './ipc'
import type { Permission, Session } from './session'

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

const STOCK = '/api/v1/desktop/stock-operations'
/** Moves stock, writes it off or changes where it may lie: journalled before it is sent. */
export function isStockCommand(request: Pick<KestavRequest, 'method' | 'path'>): boolean {
  return commandPath(request)?.startsWith(`${STOCK}/`) ?? false
}

/** The inventory audit's reads and commands all go through its journal; its printed reports do not. */
export const isAuditPath = (path: string): boolean => auditPath.test(path)

const ID = '[1-9]\\d*'

/** Every customer command that the server knows. */
export const customerCommandPath = new RegExp(
  `^${CUSTOMERS}/(?:commands|${ID}/(?:debts|invoices/${ID}/schedule|plans/${ID}/(?:schedule|repartition)))$`,
)

/** Every stock command that the server knows. */
export const stockCommandPath = new RegExp(
  `^${STOCK}/(?:${[
    `(?:branch|warehouse)/(?:writeoffs|rules|transfers(?:/${ID}/(?:approve|reject|send|receive|receive_partial|resolve|cancel))?)`,
    `writeoffs/${ID}/reverse`,
    'warehouse/locations',
    `storage/locations(?:/${ID})?`,
    `storage/transfers(?:/${ID}/(?:send|receive|cancel))?`,
  ].join('|')})$`,
)

const holds = ({ permissions }: Session, ...needed: Permission[]) => needed.every((key) => permissions.includes(key))

/** Whether the user may send this command; without a path, whether the saved ones concern the user at all. */
export function customerCommandAllowed(session: Session, path = ''): boolean {
  if (!holds(session, 'manage_customers')) return false
  return !path.endsWith('/debts') || holds(session, 'finance.view', 'finance.settings')
}

/** The same for stock. A screen offers only what this allows: the host takes anything else for a lost session. */
export function stockCommandAllowed(session: Session, path = ''): boolean {
  if (!holds(session, 'can_manage_inventory')) return false
  if (!path) return true
  if (!stockCommandPath.test(path)) return false
  const isAdmin = session.user.role === 'admin'
  if (path.includes('/warehouse/')) {
    const mayUseWarehouses = isAdmin || holds(session, 'wholesale_warehouses')
    if (session.tenant.business_type !== 'wholesale' || !mayUseWarehouses) return false
  }
  if (path.endsWith('/rules')) return holds(session, 'edit_product')
  if (!holds(session, 'edit_current_stock')) return false
  if (path.startsWith(`${STOCK}/storage/`)) return true
  if (path.includes('/writeoffs')) return holds(session, 'finance.approve', 'finance.view')
  return isAdmin || !/\/(?:send|cancel)$/.test(path)
}
