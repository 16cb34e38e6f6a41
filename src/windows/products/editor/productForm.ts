import type { ProductDetails, ProductFields } from '../../../api/kestav/products'

export type ProductForm = {
  name: string
  sku: string
  barcode: string
  buyPrice: number
  salePrice: number
  /** 0: the product is not exchanged. */
  exchangePrice: number
  posVisible: boolean
  storeVisible: boolean
  lowStock: number
  category: string
  brand: string
  unit: string
  description: string
  /** May be sold. */
  active: boolean
  /** Of a new product. */
  openingStock: number
}

export const emptyProductForm: ProductForm = {
  name: '',
  sku: '',
  barcode: '',
  buyPrice: 0,
  salePrice: 0,
  exchangePrice: 0,
  posVisible: true,
  storeVisible: true,
  lowStock: 5,
  category: '',
  brand: '',
  unit: '',
  description: '',
  active: true,
  openingStock: 0,
}

export const productToForm = (product: ProductDetails): ProductForm => ({
  name: product.name,
  sku: product.sku,
  barcode: product.barcode,
  buyPrice: product.buy_price,
  salePrice: product.sale_price,
  exchangePrice: product.exchange_sale_price ?? 0,
  posVisible: product.pos_visible,
  storeVisible: product.store_visible,
  lowStock: product.low_stock_threshold,
  category: product.category,
  brand: product.brand,
  unit: product.unit,
  description: product.description,
  active: product.active,
  openingStock: 0,
})

/** The form's fields by the server's names, in the order in which they are sent. */
const SENT_FIELDS = {
  name: 'name',
  sku: 'sku',
  barcode: 'barcode',
  buyPrice: 'buy_price',
  salePrice: 'sale_price',
  exchangePrice: 'exchange_sale_price',
  posVisible: 'pos_visible',
  storeVisible: 'store_visible',
  lowStock: 'low_stock_threshold',
  category: 'category',
  brand: 'brand',
  unit: 'unit',
  description: 'description',
  active: 'active',
} as const satisfies Partial<Record<keyof ProductForm, keyof ProductFields>>
const sentFields = Object.entries(SENT_FIELDS) as [keyof typeof SENT_FIELDS, keyof ProductFields][]

const trimmed = (value: string | number | boolean) => (typeof value === 'string' ? value.trim() : value)

export const productFields = (form: ProductForm) =>
  Object.fromEntries(sentFields.map(([name, field]) => [field, trimmed(form[name])])) as Omit<
    ProductFields,
    'product_options'
  >

/** What an edit has changed. */
export const productFormDiff = (initial: ProductForm, current: ProductForm) =>
  Object.fromEntries(
    sentFields.flatMap(([name, field]) => (current[name] === initial[name] ? [] : [[field, trimmed(current[name])]])),
  ) as Partial<ProductFields>

export const isSameForm = (one: ProductForm, other: ProductForm): boolean =>
  (Object.keys(one) as (keyof ProductForm)[]).every((name) => one[name] === other[name])

/** What a piece earns, and how much of its cost that is in percent, where it has one. */
export function profitOf({ buyPrice, salePrice }: Pick<ProductForm, 'buyPrice' | 'salePrice'>) {
  const profit = salePrice - buyPrice
  return { profit, margin: buyPrice > 0 ? Math.round((profit / buyPrice) * 1000) / 10 : null }
}
