/*
 * Reads the control position of finance, saves measured snapshots of it and compares two of them.
 * The reads go through `get` with a zod schema for the reply's data, while `measure` is a finance
 * command whose key comes from the caller. Printing hands ids to the desktop bridge and fetches no
 * figures here. The schemas check shapes and types; net assets, differences and `matched` are
 * taken as sent and not worked out again.
 */
import { z } from 'zod'
import { desktopBridge } from '../bridge'
import { get } from './calls'
import { sendFinanceCommand } from './financeCommand'
import { itemsPage, nullableNumber, unwrapSuccessData } from './schemas'

const balancePosition = z.object({ assets: z.number(), liabilities: z.number(), net_assets: z.number() })

/** Why the figures can't be trusted yet. */
const coverageIssue = z.object({ key: z.string(), message: z.string(), amount: z.number() })

/**
 * `target` is required, but `current` and `difference` may be null. Test for null before
 * calculating: a source that isn't linked is not the same as a balance of 0.
 */
const controlRow = z.object({
  /** The kind of line, such as "inventory", "receivable" or "payable". */
  key: z.string(),
  name: z.string(),
  type: z.enum(['asset', 'liability']),
  /** The figure registered at the source. */
  target: z.number(),
  /** The figure of the journal; null when the source is not linked to it. */
  current: nullableNumber,
  difference: nullableNumber,
  account_ids: z.array(z.number()),
  /** Only on cash boxes, bank accounts and wallets: these are counted for a snapshot. */
  treasury_account_id: z.number().optional(),
  treasury_type: z.string().optional(),
})
export type ControlRow = z.infer<typeof controlRow>

const controlPosition = z.object({
  rows: z.array(controlRow),
  registered: balancePosition,
  ledger: balancePosition.extend({ profit: z.number(), equity: z.number(), balanced: z.boolean() }),
  coverage_issues: z.array(coverageIssue),
  independent_branches: z.boolean(),
  generated_at: z.string(),
  basis_version: z.number(),
})
export type ControlPosition = z.infer<typeof controlPosition>

const controlSnapshotSummary = z.object({
  id: z.number(),
  name: z.string(),
  created_at: z.string(),
  created_by: z.string(),
  reason: z.string(),
  net_assets: z.number(),
  ledger_profit: z.number(),
  coverage_issues_count: z.number(),
})
export type ControlSnapshotSummary = z.infer<typeof controlSnapshotSummary>

const treasuryCount = z.object({
  id: z.number(),
  name: z.string(),
  registered: z.number(),
  actual: z.number(),
  difference: z.number(),
  evidence: z.string(),
})

/**
 * Builds on both the summary and the live position. A field made required in `controlPosition` is
 * therefore required of saved snapshots too, and one without it would fail in `details`.
 */
const controlSnapshot = controlSnapshotSummary.extend({
  data: controlPosition.extend({
    measured: balancePosition,
    treasury_counts: z.array(treasuryCount),
    ledger_cursor: z.number(),
    ledger_hash: z.string(),
  }),
})

const controlComparison = z.object({
  start: controlSnapshotSummary,
  end: controlSnapshotSummary,
  net_assets_change: z.number(),
  capital: z.number(),
  owner_drawings: z.number(),
  opening_adjustments: z.number(),
  other_equity: z.number(),
  accounting_profit: z.number(),
  derived_profit: z.number(),
  difference: z.number(),
  matched: z.boolean(),
  coverage_issues: z.array(coverageIssue),
  note: z.string(),
})
export type ControlComparison = z.infer<typeof controlComparison>

/**
 * Has to stay a type alias: an interface gets no implicit index signature, so `measure` couldn't
 * pass it as `FinanceFields`.
 */
export type ControlMeasurement = {
  name: string
  reason: string
  /**
   * `registered` and `difference` are not sent with a count; they are read back in the
   * `treasury_counts` of the snapshot.
   */
  treasury_counts: { id: number; actual: number; evidence: string }[]
}

const BASE = '/api/finance/control'

export const financialControl = {
  printSnapshot: (id: number) => desktopBridge().print.open({ kind: 'financial_control_snapshot', id }),

  printComparison: (start: number, end: number) =>
    desktopBridge().print.open({ kind: 'financial_control_comparison', start, end }),

  current: () => get(`${BASE}/current`, unwrapSuccessData(controlPosition)),

  // Gives summaries without `data`, as `measure` does; the full figures of a snapshot need
  // `details` with its id.
  list: (page: number, pageSize: number) =>
    get(`${BASE}/snapshots`, unwrapSuccessData(itemsPage(controlSnapshotSummary)), { page, page_size: pageSize }),

  details: (id: number) => get(`${BASE}/snapshots/${id}`, unwrapSuccessData(controlSnapshot)),

  compare: (start: number, end: number) => get(`${BASE}/compare`, unwrapSuccessData(controlComparison), { start, end }),

  /** Saves what was counted beside the registered figures; posts nothing. */
  measure: (measurement: ControlMeasurement, key: string) =>
    sendFinanceCommand('control.measure', measurement, key, controlSnapshotSummary),
}
