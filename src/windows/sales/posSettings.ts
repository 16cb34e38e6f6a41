import { create } from 'zustand'
import type { SaleType } from '../../state/cart'
import { readStored, writeStored } from '../../state/storage'

const STORAGE_KEY = 'kestav-management:pos'

export const POS_PAGE_SIZES = [12, 24, 48] as const

export type PosSettings = {
  /** In effect only for users who may print. */
  autoPrint: boolean
  showImages: boolean
  defaultSaleType: SaleType
  /** Null: asked at the sale. */
  defaultBankAccountId: number | null
  scanAddsToCart: boolean
  scanSound: boolean
  pageSize: (typeof POS_PAGE_SIZES)[number]
  /** Sales above this many dinars are confirmed first; 0 asks never. */
  confirmAbove: number
}

/** The order of the fields is the order in which they are stored. */
export const DEFAULT_POS_SETTINGS: PosSettings = {
  autoPrint: true,
  showImages: true,
  defaultSaleType: 'cash',
  defaultBankAccountId: null,
  scanAddsToCart: true,
  scanSound: true,
  pageSize: 24,
  confirmAbove: 0,
}

const isBoolean = (value: unknown) => typeof value === 'boolean'
const isWholeFrom = (least: number) => (value: unknown) => Number.isSafeInteger(value) && (value as number) >= least

const CHECKS: Record<keyof PosSettings, (value: unknown) => boolean> = {
  autoPrint: isBoolean,
  showImages: isBoolean,
  defaultSaleType: (value) => ['cash', 'credit', 'bank'].includes(value as string),
  defaultBankAccountId: (value) => value === null || isWholeFrom(1)(value),
  scanAddsToCart: isBoolean,
  scanSound: isBoolean,
  pageSize: (value) => (POS_PAGE_SIZES as readonly unknown[]).includes(value),
  confirmAbove: isWholeFrom(0),
}

const validOr = <Value>(value: unknown, check: (value: unknown) => boolean, fallback: Value): Value =>
  check(value) ? (value as Value) : fallback

/** One bad field falls back alone. */
export function loadPosSettings(): PosSettings {
  const stored = (readStored(STORAGE_KEY) ?? {}) as Record<string, unknown>
  const fields = Object.entries(DEFAULT_POS_SETTINGS) as [keyof PosSettings, unknown][]
  return Object.fromEntries(
    fields.map(([name, fallback]) => [name, validOr(stored[name], CHECKS[name], fallback)]),
  ) as PosSettings
}

type PosSettingsState = PosSettings & { update: (change: Partial<PosSettings>) => void; reset: () => void }

export const PosSettingsStore = create<PosSettingsState>()((set, get) => {
  function save(change: Partial<PosSettings>) {
    set(change)
    const state = get()
    writeStored(
      STORAGE_KEY,
      Object.fromEntries(Object.keys(DEFAULT_POS_SETTINGS).map((name) => [name, state[name as keyof PosSettings]])),
    )
  }
  return { ...loadPosSettings(), update: save, reset: () => save(DEFAULT_POS_SETTINGS) }
})
