import { type CsvCell, csvText } from '../../ui/lists/csvText'
import { extractKpis, isIgnoredKey, isMoneyKey, type Kpi, kpiLabel } from '../engine/resultMeasures'
import { extractRecords, isPlainObject, type ToolRecord } from '../engine/toolRecords'

export type ResultKpi = Kpi & {
  /** In the period before. */
  previous?: number
  /** In percent; null when there is nothing to compare with. */
  change?: number | null
}
export type ResultBarGroup = { title: string; items: { label: string; value: number; money: boolean }[] }
type ResultTable = { columns: { key: string; label: string; money: boolean }[]; rows: ToolRecord[] }
export type ResultViewData = { kpis: ResultKpi[]; bars: ResultBarGroup[]; table?: ResultTable }

const MAX_KPIS = 9
const MAX_BARS = 10
const MAX_COLUMNS = 6
const MAX_ROWS = 12

const isFigure = (value: unknown): value is number => typeof value === 'number' && Number.isFinite(value)

const isRecordList = (value: unknown): value is ToolRecord[] =>
  Array.isArray(value) && value.length > 0 && value.every(isPlainObject)

/**
 * What a tool's result shows at a glance. It goes by the result's shape: a new tool needs nothing here. `title` is the
 * tool's, for a list that has no name of its own.
 */
export function buildResultView(data: unknown, title?: string): ResultViewData {
  if (!isPlainObject(data)) return { kpis: [], bars: [], table: buildTable(data, new Set()) }
  const used = new Set<unknown>()
  const bars = buildBars(data, used, title)
  return { kpis: kpisOf(data).slice(0, MAX_KPIS), bars, table: buildTable(data, used) }
}

function kpisOf(data: ToolRecord): ResultKpi[] {
  const { current, previous, change_percent: changes } = data
  if (!isPlainObject(current) || !isPlainObject(previous)) return extractKpis(data)
  return extractKpis(current).map((kpi) => {
    const before = previous[kpi.key]
    if (!isFigure(before)) return kpi
    const change = isPlainObject(changes) ? changes[kpi.key] : undefined
    return { ...kpi, previous: before, change: isFigure(change) ? change : null }
  })
}

const SALES = 'المبيعات'

function buildBars(data: ToolRecord, used: Set<unknown>, title = SALES): ResultBarGroup[] {
  // Expenses must not stand under the name of sales.
  const rowsTitle = title.includes(SALES) ? SALES : title
  return Object.entries(data).flatMap(([name, list]) => {
    if (!isRecordList(list)) return []
    const value = ['amount', 'value', 'total'].find((key) => list.every((item) => isFigure(item[key])))
    const label = ['label', 'name', 'customer', 'supplier'].find((key) =>
      list.every((item) => typeof item[key] === 'string'),
    )
    // Records are opened from the table.
    const holdsRecords = list.some((item) => Object.keys(item).some((key) => /_id$/.test(key) && key !== 'supplier_id'))
    if (!value || !label || holdsRecords) return []
    used.add(list)
    const items = list.slice(0, MAX_BARS).map((item) => ({
      label: String(item[label]),
      value: Number(item[value]),
      money: isMoneyKey(value),
    }))
    return [{ title: name === 'rows' ? rowsTitle : kpiLabel(name), items }]
  })
}

function buildTable(data: unknown, used: Set<unknown>): ResultTable | undefined {
  const records = extractRecords(data)
  const other = isPlainObject(data) ? Object.values(data).find((list) => isRecordList(list) && !used.has(list)) : []
  const rows = records.length ? records : ((other ?? []) as ToolRecord[])
  const keys = new Set(
    rows
      .slice(0, 5)
      .flatMap((row) =>
        Object.keys(row).filter((key) => !isIgnoredKey(key) && (typeof row[key] === 'string' || isFigure(row[key]))),
      ),
  )
  if (!keys.size) return undefined
  const columns = [...keys].slice(0, MAX_COLUMNS).map((key) => ({ key, label: kpiLabel(key), money: isMoneyKey(key) }))
  return { columns, rows: rows.slice(0, MAX_ROWS) }
}

/** The view as a file for spreadsheets. */
export function resultCsv(title: string, { kpis, bars, table }: ResultViewData): string {
  const rows: CsvCell[][] = [[title]]
  if (kpis.length) {
    const compares = kpis.some(({ previous }) => previous !== undefined)
    rows.push([], ['البند', 'القيمة', ...(compares ? ['الفترة السابقة', 'التغير %'] : [])])
    for (const { label, value, previous, change } of kpis) {
      rows.push([label, value, ...(compares ? [previous, change] : [])])
    }
  }
  for (const group of bars) {
    rows.push([], [group.title], ['البند', 'القيمة'], ...group.items.map(({ label, value }) => [label, value]))
  }
  if (table) {
    rows.push(
      [],
      table.columns.map(({ label }) => label),
    )
    for (const row of table.rows) rows.push(table.columns.map(({ key }) => cellOf(row[key])))
  }
  return csvText(rows)
}

const cellOf = (value: unknown): CsvCell =>
  typeof value === 'string' || typeof value === 'number' ? value : plainText(value)

/** A nested value as its JSON text. */
export const plainText = (value: unknown): string => {
  if (value === null || value === undefined) return ''
  return typeof value === 'object' ? JSON.stringify(value) : String(value)
}
