import type { Query } from '../http/call'

const ARABIC_FORMS: Record<string, string> = { أ: 'ا', إ: 'ا', آ: 'ا', ى: 'ي', ة: 'ه', ؤ: 'و', ئ: 'ي' }
const fold = (text: string) =>
  text
    .toLowerCase()
    .replace(/[أإآىةؤئ]/g, (letter) => ARABIC_FORMS[letter] ?? letter)
    .replace(/[\u064B-\u0652\u0640]/g, '')
    .replace(/[٠-٩]/g, (digit) => String(digit.charCodeAt(0) - 0x0660))
    .replace(/[۰-۹]/g, (digit) => String(digit.charCodeAt(0) - 0x06f0))

// Folding 100,000 product names takes longer than searching them, so each record keeps its folded text until it changes.
const foldedTexts = new WeakMap<object, { text: string; folded: string }>()

/** The rows whose text holds every typed word, however its Arabic letters and digits are written. */
export function search<Row extends object>(rows: readonly Row[], typed: string, textOf: (row: Row) => string): Row[] {
  const words = fold(typed).split(/\s+/).filter(Boolean)
  if (!words.length) return [...rows]
  return rows.filter((row) => {
    const text = textOf(row)
    let known = foldedTexts.get(row)
    if (known?.text !== text) {
      known = { text, folded: fold(text) }
      foldedTexts.set(row, known)
    }
    const { folded } = known
    return words.every((word) => folded.includes(word))
  })
}

interface Order<Row> {
  by: (row: Row) => string | number
  descending?: boolean
}

/** Rows `from` to `to` in the given order. Early pages of a long list are picked out without sorting all of it. */
export function slice<Row>(rows: readonly Row[], from: number, to: number, order?: Order<Row>): Row[] {
  if (!order) return rows.slice(from, to)
  const direction = order.descending ? -1 : 1
  const keyed = rows.map((row, place) => ({ row, place, key: order.by(row) }))
  type Keyed = (typeof keyed)[number]
  const compare = (a: Keyed, b: Keyed) => (a.key < b.key ? -direction : a.key > b.key ? direction : a.place - b.place)
  if (to * 20 > rows.length) keyed.sort(compare)
  else {
    const first: Keyed[] = []
    for (const candidate of keyed) {
      const last = first[first.length - 1]
      if (first.length === to && last && compare(candidate, last) > 0) continue
      let low = 0
      let high = first.length
      while (low < high) {
        const middle = (low + high) >> 1
        if (compare(first[middle] as Keyed, candidate) < 0) low = middle + 1
        else high = middle
      }
      first.splice(low, 0, candidate)
      if (first.length > to) first.pop()
    }
    return first.slice(from, to).map(({ row }) => row)
  }
  return keyed.slice(from, to).map(({ row }) => row)
}

interface PageOptions<Row, Shown> {
  order?: Order<Row>
  /** Turns a record into the row that is sent; called for the rows of the page only. */
  show: (row: Row) => Shown
}

function page<Row, Shown>(query: Query, found: readonly Row[], { order, show }: PageOptions<Row, Shown>) {
  const number = Math.max(1, query.number('page') ?? 1)
  const size = Math.min(500, Math.max(1, query.number('page_size') ?? 25))
  const shown = slice(found, (number - 1) * size, number * size, order).map(show)
  return { shown, counts: { page: number, page_size: size, total: found.length } }
}

/** The page asked for as `{rows, page, page_size, total, total_pages}`. */
export function rowsPage<Row, Shown>(query: Query, found: readonly Row[], options: PageOptions<Row, Shown>) {
  const { shown, counts } = page(query, found, options)
  return { rows: shown, ...counts, total_pages: Math.max(1, Math.ceil(counts.total / counts.page_size)) }
}

/** The page asked for as `{items, total, page, page_size}`. */
export function itemsPage<Row, Shown>(query: Query, found: readonly Row[], options: PageOptions<Row, Shown>) {
  const { shown, counts } = page(query, found, options)
  return { items: shown, ...counts }
}

export const sum = <Row>(rows: Iterable<Row>, amountOf: (row: Row) => number) => {
  let total = 0
  for (const row of rows) total += amountOf(row)
  return total
}

/** The rows of each key, in the order in which the keys first appear. */
export function groupBy<Key, Row>(rows: Iterable<Row>, keyOf: (row: Row) => Key): Map<Key, Row[]> {
  const groups = new Map<Key, Row[]>()
  for (const row of rows) {
    const key = keyOf(row)
    const group = groups.get(key)
    if (group) group.push(row)
    else groups.set(key, [row])
  }
  return groups
}
