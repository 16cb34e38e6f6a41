/*
 * Lists, reads, creates and changes products, and corrects their stock. Reads go through get with
 * a zod schema that checks the reply, and two of those schemas also unwrap it, so callers receive
 * the movements or the product itself. Create and update send forms instead of JSON: formFields
 * turns a record into name and value pairs, withImages adds the pictures and the field that ties
 * them to options, and submitApiForm sends the result. Opening stock is part of creation only;
 * adjustStock is the call for a later correction.
 */
import { z } from 'zod'
import type { FormFile, KestavForm } from '../../../shared/ipc'
import { submitApiForm } from '../request'
import { openServerPage } from '../serverPage'
import { get, post } from './calls'
import {
  nullishDefault,
  optionalFlag,
  optionalList,
  optionalNumber,
  optionalText,
  rowsPage,
  successEnvelope,
} from './schemas'

/**
 * The one list of states behind the StockState type, the row schema and the list filter. A state
 * added here is accepted in all three, while a row with a state that is not listed fails the
 * check.
 */
export const STOCK_STATES = ['available', 'low', 'out'] as const
export type StockState = (typeof STOCK_STATES)[number]

/**
 * The list row is strict about nearly everything: a missing or null price fails the reply. Brand
 * alone has a fallback, and it covers a missing key but not null.
 */
const productRow = z.object({
  id: z.int(),
  name: z.string(),
  sku: z.string(),
  barcode: z.string(),
  category: z.string(),
  brand: z.string().default(''),
  image_url: z.string(),
  buy_price: z.number(),
  sale_price: z.number(),
  quantity: z.number(),
  low_stock_threshold: z.number(),
  stock_state: z.enum(STOCK_STATES),
  active: z.boolean(),
})
export type ProductRow = z.infer<typeof productRow>

/**
 * The default for brands lets a reply without that key pass with an empty list, whereas categories
 * must be there.
 */
const productPage = rowsPage(productRow).extend({
  success: z.literal(true),
  /** Products of the branch scope, whatever the filters. */
  stats: z.object({ total: z.number(), available: z.number(), low: z.number(), out: z.number() }),
  categories: z.array(z.string()),
  brands: z.array(z.string()).default([]),
  branch_scope_label: z.string(),
})
export type ProductPage = z.infer<typeof productPage>

const stockMovement = z.object({
  date: z.string().nullish(),
  type: z.string(),
  /** Shown in place of the type. */
  type_ar: z.string().nullish(),
  quantity_in: z.number().nullish(),
  quantity_out: z.number().nullish(),
  balance_after: z.number().nullish(),
  description: z.string().nullish(),
})
export type StockMovement = z.infer<typeof stockMovement>
/**
 * The transform drops the wrapper, so callers of movements get the bare array.
 */
const movementList = z.object({ movements: z.array(stockMovement) }).transform((reply) => reply.movements)

/** A colour or other variant of a product. */
const productOption = z.object({
  name: z.string(),
  qty: z.number(),
  image_url: optionalText,
  id: z.number().optional(),
  /** Axis name → value. */
  attributes: z.record(z.string(), z.string()).optional(),
  active: z.boolean().optional(),
  buy_price: z.number().nullish(),
  sale_price: z.number().nullish(),
  governorate_sale_price: z.number().nullish(),
})
export type ProductOption = z.infer<typeof productOption>

/**
 * Looser than the list row, as many fields go through the optional helpers. exchange_sale_price
 * becomes null when it is missing, which keeps "not given" apart from a real price of 0;
 * trade_in_sales_enabled and options_supported stay undefined when the reply lacks them.
 */
const productDetails = z.object({
  id: z.int(),
  name: optionalText,
  sku: optionalText,
  barcode: optionalText,
  buy_price: optionalNumber,
  sale_price: optionalNumber,
  exchange_sale_price: z.number().nullable().default(null),
  trade_in_sales_enabled: z.boolean().optional(),
  editor_settings_supported: optionalFlag,
  pos_visible: nullishDefault(z.boolean(), true),
  store_visible: nullishDefault(z.boolean(), true),
  low_stock_threshold: optionalNumber,
  description: optionalText,
  image_url: optionalText,
  active: nullishDefault(z.boolean(), true),
  has_colors: nullishDefault(z.boolean(), false),
  current_stock: optionalNumber,
  colors_supported: optionalFlag,
  color_images_supported: optionalFlag,
  options_supported: z.boolean().optional(),
  option_axes: z.array(z.string()).optional(),
  colors: optionalList(productOption),
  category: optionalText,
  brand: optionalText,
  unit: optionalText,
})
export type ProductDetails = z.infer<typeof productDetails>
const productReply = successEnvelope({ product: productDetails }).transform((reply) => reply.product)

export type ProductListRequest = {
  page: number
  pageSize: number
  sortField?: string
  sortDir?: string
  search?: string
  category?: string
  stock?: StockState
}

/** What the product editor saves; a later save holds the changed fields only. Sent in the order of its keys. */
export type ProductFields = {
  name: string
  sku: string
  barcode: string
  buy_price: number
  sale_price: number
  exchange_sale_price: number
  pos_visible: boolean
  store_visible: boolean
  low_stock_threshold: number
  category: string
  brand: string
  unit: string
  description: string
  active: boolean
  /** The options editor's record as JSON text. */
  product_options?: string
}
/**
 * The two extra fields are accepted by create only. Update takes a part of ProductFields, so
 * neither can be passed there.
 */
export type NewProductFields = ProductFields & { opening_stock: number; colors?: { name: string; qty: number }[] }

/**
 * The caller does not choose the form field of a picture. withImages assigns it, because the same
 * name must also appear in the JSON that lists the option images.
 */
export type ImageUpload = Omit<FormFile, 'field'>
/** A new picture of an option, or the order to drop the one it has. */
export type OptionImage = { name: string } & ({ upload: ImageUpload } | { remove: true })

/**
 * Success must be literally true, so a reply that says false fails the check. Being loose, the
 * schema keeps further keys of the reply.
 */
const productSaveResult = z.looseObject({ success: z.literal(true), product_id: z.int() })

const stockAdjustResult = successEnvelope({
  message: z.string(),
  new_quantity: z.number(),
  new_sale_price: z.number(),
})

type FormField = [name: string, value: string]

/**
 * Keeps the key order of the record, which becomes the order of the form. For example { active:
 * false, brand: undefined, buy_price: 5 } gives active "0" and buy_price "5". Null has no case of
 * its own and would be sent as the text "null", so records must not hold it.
 */
function formFields(record: Record<string, unknown>): FormField[] {
  return Object.entries(record).flatMap(([name, value]): FormField[] => {
    // An undefined value means that the field is not sent. An empty string is still sent, so an
    // update can clear a text.
    if (value === undefined) return []
    if (Array.isArray(value)) return [[name, JSON.stringify(value)]]
    return [[name, typeof value === 'boolean' ? String(Number(value)) : String(value)]]
  })
}

/** The form's files, with one text field that says which option each of them belongs to. */
function withImages(fields: FormField[], mainImage: ImageUpload | undefined, optionImages: OptionImage[]) {
  const files: FormFile[] = []
  // The number in the field name is the position in optionImages, not in files. A removal uses up
  // its number too: upload, remove, upload gives color_image_0 and color_image_2.
  const places = optionImages.map((image, place) => {
    // A removal has no bytes to send, so it appears in the JSON list but adds nothing to files.
    if ('remove' in image) return { name: image.name, remove: true }
    const field = `color_image_${place}`
    files.push({ field, ...image.upload })
    return { name: image.name, field }
  })
  // The image list comes after all other fields and is left out when there are no option images.
  // The file and files keys are likewise absent when there is nothing to upload, as spreading
  // undefined or 0 adds no key.
  return {
    fields: places.length ? [...fields, ['color_images', JSON.stringify(places)] satisfies FormField] : fields,
    ...(mainImage && { file: { field: 'product_image', ...mainImage } }),
    ...(files.length && { files }),
  } satisfies Omit<KestavForm, 'path'>
}

export const products = {
  // Sorts by name, ascending, unless told otherwise. A blank search and an empty category become
  // undefined, so they do not count as filters for an empty text.
  list: ({ page, pageSize, sortField = 'name', sortDir = 'asc', search, category, stock }: ProductListRequest) =>
    get('/inventory/api/products', productPage, {
      page,
      page_size: pageSize,
      sort_field: sortField,
      sort_dir: sortDir,
      search: search?.trim() || undefined,
      category: category || undefined,
      stock: stock || undefined,
    }),

  movements: (id: number) => get(`/inventory/api/movements/${id}`, movementList),

  details: (id: number) => get(`/inventory/api/products/${id}`, productReply),

  create(product: NewProductFields, mainImage?: ImageUpload, optionImages: OptionImage[] = []) {
    // These three are taken out because creation writes them in a different form from formFields.
    // What remains in described is sent as it is.
    const { opening_stock, active, colors = [], ...described } = product
    const fields: FormField[] = [
      ['_response', 'json'],
      ...formFields(described),
      ['opening_stock', String(opening_stock)],
    ]
    // Creation states the opposite of active, and only when the product is inactive. An active
    // product gets no field about it at all.
    if (!active) fields.push(['not_for_sale', '1'])
    if (colors.length) fields.push(['has_colors', '1'])
    // Name and quantity are pushed as a pair, so the nth color_name[] belongs to the nth
    // color_qty[]. Splitting this into two loops with a filter in one of them would shift the
    // quantities to other colours.
    for (const { name, qty } of colors) fields.push(['color_name[]', name], ['color_qty[]', String(qty)])
    return submitApiForm({ path: '/inventory/add', ...withImages(fields, mainImage, optionImages) }, productSaveResult)
  },

  // Unlike create, this sends active as an ordinary field, "1" or "0". Only the keys present in
  // changed are sent, followed by the image list if there is one.
  update: (id: number, changed: Partial<ProductFields>, mainImage?: ImageUpload, optionImages: OptionImage[] = []) =>
    submitApiForm(
      { path: `/inventory/api/products/${id}/update`, ...withImages(formFields(changed), mainImage, optionImages) },
      productSaveResult,
    ),

  /** A negative quantity removes pieces. A product with options names the one whose stock changes. */
  adjustStock: (id: number, adjustment: number, reason: string, option?: string) =>
    post(`/inventory/adjust-stock/${id}`, stockAdjustResult, { adjustment, reason, color_name: option || undefined }),

  // The same server page that reports.ts opens for a record of the kind "product".
  openInKestav: (id: number) => openServerPage(`/inventory/report/${id}`),
}
