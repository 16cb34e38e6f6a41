import type { ProductDetails, ProductOption } from '../../../api/kestav/products'
import { overNewest } from '../../../ui/writes/overNewest'

/** One form in which the product comes. */
export type OptionRow = {
  name: string
  /** Attribute → value. */
  attributes: Record<string, string>
  qty: number
  /** May be chosen in new transactions. */
  active: boolean
  /** Null: the product's price. */
  buy_price: number | null
  sale_price: number | null
  /** Only what the server holds already has one. */
  id?: number
  image_url?: string
  governorate_sale_price?: number | null
  /** The stored option from whose stock a new one takes its quantity. */
  source_id?: number
}

/** What the editor sends of a product's options once the user has touched them. */
export type ProductOptions = {
  /** The attributes in which they differ. */
  axes: string[]
  rows: OptionRow[]
  /** The product's stock as it was read; the server refuses the change when it is another by now. */
  expected_stock: number
}

const COLOUR = 'اللون'
export const PRESET_ATTRIBUTES = [COLOUR, 'المقاس', 'الحجم', 'السعة']
export const MOST_ATTRIBUTES = 4
const MOST_OPTIONS = 40
const LONGEST_NAME = 80
const UNSET_VALUE = 'غير محدد'

export const storedRow = (option: ProductOption): OptionRow => ({
  ...option,
  attributes:
    option.attributes && Object.keys(option.attributes).length > 0 ? option.attributes : { [COLOUR]: option.name },
  active: option.active ?? true,
  buy_price: option.buy_price ?? null,
  sale_price: option.sale_price ?? null,
})

export const shownAxes = (stored: readonly string[] = []): string[] => (stored.length > 0 ? [...stored] : [COLOUR])

export const newRows = (options: ProductOptions | null): OptionRow[] =>
  options?.rows.filter(({ id }) => id === undefined) ?? []

export const totalQuantity = (rows: readonly OptionRow[]): number => rows.reduce((total, { qty }) => total + qty, 0)

/** A colour speaks for itself; other values are named. */
const optionName = (axes: readonly string[], values: Record<string, string>): string =>
  axes.length === 1 && axes[0] === COLOUR
    ? (values[COLOUR] ?? '')
    : axes.map((axis) => `${axis}: ${values[axis]}`).join(' / ')

type Options = Pick<ProductOptions, 'axes' | 'rows'>

/** With one more option, or what is wrong with it. The first one takes all pieces that there are. */
export function addOption({ axes, rows }: Options, typed: Record<string, string>, pieces: number): Options | string {
  const values = Object.fromEntries(axes.map((axis) => [axis, (typed[axis] ?? '').trim()]))
  if (Object.values(values).some((value) => !value)) return 'أدخل قيمة لكل صفة أولاً.'
  const name = optionName(axes, values)
  if (name.length > LONGEST_NAME) return 'اختصر قيم الصفات؛ اسم الخيار لا يتجاوز 80 حرفاً.'
  const isTaken = rows.some((row) => row.name.toLowerCase() === name.toLowerCase())
  if (isTaken || rows.length >= MOST_OPTIONS) return 'الخيار مكرر أو وصل العدد إلى 40 خياراً.'
  const row: OptionRow = {
    name,
    attributes: values,
    qty: rows.length === 0 ? pieces : 0,
    active: true,
    buy_price: null,
    sale_price: null,
  }
  return { axes, rows: [...rows, row] }
}

export const canAddAttribute = (axes: readonly string[], typed: string): boolean =>
  typed.trim() !== '' && !axes.includes(typed.trim()) && axes.length < MOST_ATTRIBUTES

/** What is stored lacks a value for the new attribute, so nobody can choose it any more. */
export const addAttribute = ({ axes, rows }: Options, attribute: string): Options => ({
  axes: [...axes, attribute],
  rows: rows.map((row) => ({
    ...row,
    attributes: { ...row.attributes, [attribute]: UNSET_VALUE },
    active: row.id === undefined && row.active,
  })),
})

type StoredOptions = Pick<ProductDetails, 'colors' | 'option_axes' | 'current_stock'>

/**
 * What the user has changed in the options, over the product as it is by now. An option that is new here and stored there
 * comes from a save whose answer was lost: sent again, it would take its pieces twice.
 */
export function optionsOverNewest(mine: ProductOptions, opened: StoredOptions, newest: StoredOptions): ProductOptions {
  const isSame = (one: { id?: number; name: string }) => (other: { id?: number; name: string }) =>
    one.id === other.id && one.name === other.name
  const stored = newest.colors.map((option) => {
    const row = storedRow(option)
    const before = opened.colors.find(isSame(option))
    const edited = mine.rows.find(isSame(option))
    return before && edited ? { ...overNewest(storedRow(before), edited, row), qty: row.qty } : row
  })
  const isStored = ({ name }: OptionRow) => stored.some((row) => row.name.toLowerCase() === name.toLowerCase())
  const hasOwnAxes = mine.axes.join() !== shownAxes(opened.option_axes).join()
  return {
    axes: hasOwnAxes ? mine.axes : shownAxes(newest.option_axes),
    rows: [...stored, ...mine.rows.filter((row) => !isStored(row))],
    expected_stock: newest.current_stock,
  }
}
