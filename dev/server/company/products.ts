/*
 * Answers how many pieces of a product there are, moves them in and out of branches, books changes
 * in their value and fills a new company with sample products. Pieces are counted for each option
 * and branch; the product's figures are sums over these. moveStock changes a count and logs the
 * movement but books nothing in the journal, so its caller has to book the matching value, or the
 * inventory account drifts from quantity times buy_price. revalueStock does the reverse: it books
 * value and leaves the counts alone.
 */
import { DAY_MS } from '../../../shared/baghdadTime'
import { conflict } from '../http/refusal'
import type { Posting } from './books'
import type { Company } from './company'
import type { Random } from './random'
import type { Product, ProductOption, StockMovement } from './records'
import { timestamp } from './time'

/**
 * A product without a choice still has one option, with an empty name, which holds its stock.
 * Counting the options would therefore not tell the two kinds apart.
 */
export const hasOptions = (product: Product) => product.options.some((option) => option.name)

/** The option of that name; a product without options has just one, and the name plays no part. */
export function optionOf(product: Product, name?: string | null): ProductOption {
  const option = hasOptions(product) ? product.options.find((option) => option.name === name) : product.options[0]
  // Reached when a product with options gets no name or an unknown one. Falling back to the first
  // option would move the wrong pieces.
  if (!option) throw conflict(`اختر لون المنتج ${product.name}.`)
  return option
}

/** Pieces of an option, in one branch or (null) in all. */
export function optionQuantity(option: ProductOption, branchId: number | null) {
  // A branch that never held the option has no entry in stock, which counts as 0.
  if (branchId !== null) return option.stock[branchId] ?? 0
  let total = 0
  for (const branch in option.stock) total += option.stock[branch] ?? 0
  return total
}

export function quantityOf(product: Product, branchId: number | null) {
  let total = 0
  for (const option of product.options) total += optionQuantity(option, branchId)
  return total
}

type StockState = 'available' | 'low' | 'out'
export function stockState(product: Product, branchId: number | null): StockState {
  const quantity = quantityOf(product, branchId)
  // Zero is tested first, as it is also below the threshold. With a threshold of 3, 0 pieces are
  // 'out', 3 are 'low' and 4 are 'available'.
  return quantity <= 0 ? 'out' : quantity <= product.low_stock_threshold ? 'low' : 'available'
}

interface StockChange {
  product: Product
  option?: string | null
  branch_id: number
  /**
   * Signed: positive brings pieces in, negative takes them out.
   */
  change: number
  type: string
  description: string
  user_id?: number | null
  document?: StockMovement['document']
  at?: string
}

/** Moves pieces in or out of a branch and records it. Refuses to take what is not there. */
export function moveStock(company: Company, { product, option: name, branch_id, change, at, ...rest }: StockChange) {
  const option = optionOf(product, name)
  const balance_after = (option.stock[branch_id] ?? 0) + change
  // Checked before anything is written, so a refusal leaves count and log untouched: 5 pieces and
  // a change of -6 give -1 and are refused. In a document of several lines, the lines moved
  // earlier stay moved.
  if (balance_after < 0) throw conflict(`الكمية المتوفرة من ${product.name} لا تكفي.`)
  option.stock[branch_id] = balance_after
  // Ids come from the length of the log, so rows may only be appended; removing one would hand out
  // an id twice.
  company.stockMovements.push({
    id: company.stockMovements.length + 1,
    at: at ?? timestamp(company.now()),
    product_id: product.id,
    option: option.name,
    branch_id,
    change,
    balance_after,
    type: rest.type,
    description: rest.description,
    user_id: rest.user_id ?? null,
    document: rest.document ?? null,
  })
}

/** The goods are worth more, or less, than was booked for them. */
export function revalueStock(
  { books }: Company,
  change: number,
  booking: Omit<Posting, 'debit' | 'credit' | 'amount'>,
) {
  // A gain debits inventory and credits stock_losses, a loss the other way round. The direction
  // lies in the accounts, so the amount is booked without its sign: -500 debits stock_losses with
  // 500. A change of 0 books nothing, as post returns early.
  const [debit, credit] =
    change > 0 ? (['inventory', 'stock_losses'] as const) : (['stock_losses', 'inventory'] as const)
  books.post({ ...booking, debit, credit, amount: Math.abs(change) })
}

/**
 * The sizes are one string parted by the Arabic comma, which leaves the Latin comma in "10,000
 * mAh" alone. The cost is that of the first size; later ones cost more.
 */
type Line = readonly [name: string, code: string, cost: number, sizes: string, colours?: boolean]
const CATALOGUE: Record<string, readonly Line[]> = {
  شواحن: [
    ['شاحن جداري سريع', 'CH', 9_000, '20 واط،30 واط،45 واط،65 واط،100 واط'],
    ['شاحن سيارة مزدوج', 'CC', 5_000, '18 واط،38 واط،60 واط'],
    ['شاحن لاسلكي', 'CW', 11_000, '10 واط،15 واط،3 في 1'],
  ],
  صوتيات: [
    ['سماعة رأس لاسلكية', 'HP', 38_000, 'قياسية،بعزل الضوضاء،للألعاب', true],
    ['سماعة أذن لاسلكية', 'EP', 17_000, 'بحافظة شحن،رياضية،بعزل الضوضاء', true],
    ['مكبّر صوت محمول مقاوم للماء', 'SP', 24_000, '10 واط،20 واط،40 واط', true],
  ],
  شبكات: [
    ['راوتر لاسلكي', 'RT', 31_000, '300 ميغابت،1200 ميغابت،3000 ميغابت'],
    ['مقوّي إشارة', 'RP', 16_000, '300 ميغابت،1200 ميغابت'],
    ['سويج شبكة', 'SW', 14_000, '5 منافذ،8 منافذ،16 منفذ،24 منفذ'],
  ],
  ساعات: [['ساعة ذكية', 'WT', 62_000, '40 ملم،44 ملم،46 ملم', true]],
  كيبلات: [
    ['كيبل USB-C مضفور', 'CB', 2_500, '1 متر،2 متر،3 متر', true],
    ['كيبل HDMI', 'HD', 3_500, '1.5 متر،3 متر،5 متر،10 متر'],
    ['كيبل شبكة', 'NC', 1_500, '1 متر،3 متر،10 متر،20 متر'],
  ],
  'بطاريات متنقلة': [['بطارية متنقلة', 'PB', 15_000, '10,000 mAh،20,000 mAh،30,000 mAh', true]],
  'ملحقات حاسوب': [
    ['لوحة مفاتيح عربية', 'KB', 12_000, 'سلكية،لاسلكية،ميكانيكية'],
    ['ماوس', 'MS', 6_000, 'سلكي،لاسلكي،للألعاب', true],
    ['حامل حاسوب محمول', 'ST', 10_000, 'ألمنيوم،قابل للطي'],
  ],
  'حماية وأغطية': [
    ['غطاء هاتف سيليكون', 'CS', 1_750, '6.1 إنج،6.5 إنج،6.7 إنج', true],
    ['واقي شاشة زجاجي', 'GL', 750, '6.1 إنج،6.5 إنج،6.7 إنج'],
  ],
  إنارة: [['مصباح طوارئ قابل للشحن', 'LT', 7_500, '12 واط،20 واط،40 واط']],
}
const BRANDS = ['نوفا', 'أطلس', 'دجلة', 'سنا', 'أوريون', 'زاجل', 'بابل', 'كوثر', 'مدار', 'رؤى', 'شهاب', 'وميض']
const COLOURS = ['أسود', 'أبيض', 'أزرق', 'فضي', 'وردي']

/** Digits as a scanner reads them, with their check digit. */
function barcode(id: number) {
  // Twelve digits, then a check digit as in EAN-13, with weights 1 and 3 in turn. Id 1 gives
  // 260000007919, whose weighted sum is 82, so the check digit is 8. The last % 10 turns a 10 into
  // 0 when the sum ends in 0.
  const digits = `2${String(60_000_000_000 + id * 7919).slice(-11)}`
  const weighted = [...digits].reduce((total, digit, place) => total + Number(digit) * (place % 2 ? 3 : 1), 0)
  return digits + String((10 - (weighted % 10)) % 10)
}

/**
 * To the nearest 250 dinars and never below 250: 17,955 becomes 18,000, and 100 becomes 250
 * instead of 0.
 */
const roundPrice = (price: number) => Math.max(250, Math.round(price / 250) * 250)

/** The first products bear plain names; a very long list adds model numbers to keep them apart. */
export function seedProducts(company: Company, random: Random, count: number) {
  const lines = Object.entries(CATALOGUE).flatMap(([category, kinds]) =>
    kinds.flatMap(([name, code, cost, sizes, colours]) =>
      sizes.split('،').map((size, step) => ({ category, name: `${name} ${size}`, code, cost, step, colours })),
    ),
  )
  // Runs on across products, so an option's id is unique among all those seeded here.
  let optionId = 1
  for (let place = 0; place < count; place++) {
    const line = lines[place % lines.length] as (typeof lines)[number]
    // The list runs through all lines with one brand before it takes the next. The 63 lines and 12
    // brands make 756 different names; the product at place 756 starts again with the first brand
    // and gets model 1, shown as " 2".
    const round = Math.floor(place / lines.length)
    const brand = BRANDS[round % BRANDS.length] as string
    const model = Math.floor(round / BRANDS.length)
    // Each further size adds 45% of the base cost, then chance varies the result. The third size
    // of a 9,000 charger comes to 17,100; a fraction of 0.5 multiplies it by 1.05 to 17,955,
    // rounded to 18,000.
    const buy_price = roundPrice(line.cost * (1 + line.step * 0.45) * (0.85 + random.fraction() * 0.4))
    // Lines without colours get the single unnamed option that hasOptions and optionOf expect.
    const colours = line.colours ? COLOURS.slice(0, random.between(2, 5)) : ['']
    // Used for the sku, the barcode and the picture paths, while the product is added without an
    // id. They match its real id only as long as the table numbers its rows 1, 2, 3 in this order.
    const id = place + 1
    // Stock starts empty, so a seeded product is 'out' everywhere until moveStock brings pieces
    // in.
    company.products.add({
      name: `${line.name} ${brand}${model ? ` ${model + 1}` : ''}`,
      sku: `${line.code}-${String(id).padStart(5, '0')}`,
      barcode: barcode(id),
      category: line.category,
      brand,
      unit: 'قطعة',
      description: `${line.name} من ${brand}، ضمان سنة.`,
      image_url: `/uploads/products/${id}.png`,
      buy_price,
      sale_price: roundPrice(buy_price * (1.2 + random.fraction() * 0.35)),
      low_stock_threshold: random.pick([2, 3, 5]),
      active: !random.chance(0.015),
      pos_visible: true,
      store_visible: random.chance(0.8),
      options: colours.map((name, index) => ({
        id: optionId++,
        name,
        active: true,
        image_url: name ? `/uploads/products/${id}-${index + 1}.png` : '',
        buy_price: null,
        sale_price: null,
        stock: {},
      })),
      created_at: timestamp(company.now().getTime() - random.between(120, 700) * DAY_MS),
    })
  }
}
