import { type Company, partOf } from '../company/company'
import { Table } from '../company/tables'

/** Who carries parcels and collects their money: a company, or one of our own delivery agents. */
export interface Party {
  type: 'carrier' | 'agent'
  id: number
}

export const isSameParty = (a: Party, b: Party) => a.type === b.type && a.id === b.id

export function partyName(company: Company, { type, id }: Party) {
  return (type === 'carrier' ? company.carriers : company.agents).get(id).name
}

export const SHIPMENT_CLASSES = ['واصل', 'راجع', 'مؤجل', 'مشكلة'] as const
export type ShipmentClass = (typeof SHIPMENT_CLASSES)[number]

/** What an order's row said when its settlement was approved. */
export interface SettledRow {
  paid_amount: number
  remaining: number
  fee: number
  fee_due: number
  /** What the settlement paid towards it. */
  allocated: number
}

/** An approved settlement. Its receipt bears the manifest's id. */
export interface Settlement {
  at: string
  by: string
  received: number
  /** Kept by the party: delivery fees, and fees for returned parcels. */
  fees: number
  payment_method: 'cash' | 'bank'
  treasury_account_id: number | null
  /** By order id. */
  rows: Map<number, SettledRow>
}

/** A list of parcels: given to a party (handover, agent), or settled with one. */
export interface Manifest {
  id: number
  kind: 'settlement' | 'agent' | 'handover'
  party: Party
  /** null: of all branches. */
  branch_id: number | null
  order_ids: number[]
  /** By order id. Of an agent's list: what he reported. */
  classes: Map<number, ShipmentClass>
  reference: string
  /** YYYY-MM-DD */
  date: string
  created_at: string
  created_by: string
  settlement: Settlement | null
}

/** A parcel on its way back. */
export interface ParcelReturn {
  id: number
  order_id: number
  state: 'awaiting' | 'received' | 'closed'
  manifest_id: number | null
  party: Party
  reported_at: string
  received_at: string
  received_by: string
  closed_at: string
  closed_by: string
  /** Takes the goods back. */
  branch_id: number
  packaging_ok: boolean | null
  /** Damaged pieces by the order's line. */
  damaged: Map<number, number>
  writeoffs: string[]
  note: string
}

/** What was agreed with a carrier; its fee for a delivery stands in its own record. */
interface CarrierTerms {
  return_fee: number
  settlement_cycle: 'daily' | 'weekly' | 'manifest'
  payment_method: 'cash' | 'bank'
  treasury_account_id: number | null
  updated_by: string
  updated_at: string
}

export const shippingOf = partOf(() => ({
  manifests: new Table<Manifest>(),
  returns: new Table<ParcelReturn>(),
  /** By order; those that are not closed. */
  openReturns: new Map<number, ParcelReturn>(),
  /** Orders that an approved settlement listed as delivered. */
  settledOrders: new Set<number>(),
  /** Orders whose delivery fee the party has kept. */
  paidFees: new Set<number>(),
  terms: new Map<number, CarrierTerms>(),
  /** Agents who report from their phone. */
  portalAgents: new Set<number>(),
}))

const PREFIXES = { settlement: 'ST', agent: 'AG', handover: 'HO' }
export const manifestNumber = ({ kind, id }: Manifest) => `${PREFIXES[kind]}-${String(id).padStart(5, '0')}`

export const termsOf = (company: Company, carrierId: number): CarrierTerms =>
  shippingOf(company).terms.get(carrierId) ?? {
    return_fee: 0,
    settlement_cycle: 'weekly',
    payment_method: 'cash',
    treasury_account_id: null,
    updated_by: '',
    updated_at: '',
  }

export function addReturn(
  company: Company,
  fields: Pick<ParcelReturn, 'order_id' | 'manifest_id' | 'party' | 'reported_at'>,
) {
  const { returns, openReturns } = shippingOf(company)
  const parcel = returns.add({
    ...fields,
    state: 'awaiting',
    received_at: '',
    received_by: '',
    closed_at: '',
    closed_by: '',
    branch_id: company.orders.get(fields.order_id).branch_id,
    packaging_ok: null,
    damaged: new Map(),
    writeoffs: [],
    note: '',
  })
  openReturns.set(parcel.order_id, parcel)
  return parcel
}
