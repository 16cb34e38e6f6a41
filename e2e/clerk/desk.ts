import type { Locator, Page } from '@playwright/test'
import type { Random } from '../../dev/server/company/random'
import type { Product } from '../../dev/server/company/records'
import type { DevServer } from '../../dev/server/server'
import { expect } from '../application'
import { plainProducts } from '../till'

export type Desk = {
  page: Page
  server: DevServer
  random: Random
  answers: { prepare: (answers: { message: string[] }) => Promise<void> }
}

/** What the books have of a form. */
type Booked = { lines: string[]; branch: number }

/** A form that moves money or stock, as the clerk uses it. */
export type ClerkForm = {
  name: string
  /** Where its command goes. */
  path: string
  products: readonly Product[]
  /** What somebody else does meanwhile to the record that it is about. */
  colleague?: () => void
  /** Leads to the form, whatever lies over it. */
  open: () => Promise<void>
  /** Fills it in, field by field. */
  steps: (() => Promise<unknown>)[]
  /** What he may think better of once more. */
  figure: Locator
  /** What stands on the screen, line by line, as the books would say it. */
  shown: () => Promise<string[]>
  /** The text that names the branch, where it need not be the one in which the clerk works. */
  place?: () => Promise<string>
  save: Locator
  saveKeys: string
  booked: () => Booked[]
}

export const digitsIn = async (field: Locator) => (await field.inputValue()).replace(/\D/g, '')

/** As a hand does: presses the field and types over what stands there. */
export async function type(page: Page, field: Locator, text: string | number) {
  await field.click()
  await page.keyboard.type(String(text), { delay: 60 })
}

/** Brings a window to the front. */
export async function show(page: Page, id: string, keys: string): Promise<Locator> {
  const frame = page.locator(`[data-window="${id}"]`)
  const inFront = frame.and(page.locator(':not([inert])'))
  // The same keys would put away the one in front.
  if ((await inFront.count()) === 0) await page.keyboard.press(keys)
  await inFront.waitFor()
  return frame
}

/** Brings a part of the stock to the front. The details of the last operation may still be coming, and lie over it. */
export async function showStock(page: Page, tab: string): Promise<Locator> {
  const frame = await show(page, 'products', 'Control+3')
  const details = frame.getByRole('button', { name: 'إغلاق التفاصيل' })
  await expect(async () => {
    if (await details.isVisible()) await details.click({ timeout: 2_000 })
    await frame.getByRole('tab', { name: tab }).click({ timeout: 2_000 })
  }).toPass({ timeout: 20_000 })
  return frame
}

/** Opens a form from the menu of a row. A list that is refreshed meanwhile closes it. */
export async function openFrom(page: Page, menu: Locator, action: string, form: Locator) {
  await expect(async () => {
    if (await form.isVisible()) return
    await menu.click({ timeout: 2_000 })
    await page.getByRole('menuitem', { name: action, exact: true }).click({ timeout: 2_000 })
    await form.waitFor({ timeout: 5_000 })
  }).toPass({ timeout: 20_000 })
}

const scopeOf = ({ page }: Desk) => page.getByRole('button', { name: /^نطاق العمل/ })

export async function branchOf(desk: Desk, place = () => scopeOf(desk).innerText()): Promise<number> {
  const shown = await place()
  return desk.server.company.branches.rows.find(({ name }) => shown.includes(name))?.id ?? 0
}

/** Goes to another branch, unless a dialog lies over the choice or a form has to be ended first. */
export async function goTo(desk: Desk, branch: number) {
  if ((await branchOf(desk)) === branch) return
  const { page, server } = desk
  const { name } = server.company.branches.get(branch)
  const scope = scopeOf(desk)
  const choose = async () => {
    await scope.click({ timeout: 1_000 })
    await page.getByRole('listbox', { name: 'الفروع' }).getByRole('option', { name }).click({ timeout: 1_000 })
  }
  // A form that takes the focus meanwhile closes the list.
  const isReached = await choose()
    .catch(choose)
    .then(
      () => true,
      () => false,
    )
  if (!isReached) return
  const refusal = page.getByText(/أكمل النموذج المفتوح/).first()
  await Promise.race([expect(scope).toContainText(name), refusal.waitFor()])
}

export function pickProducts({ server, random }: Desk): [Product, Product] {
  const offered = plainProducts(server).filter(({ options: [option] }) => (option?.stock[1] ?? 0) > 12)
  const first = random.pick(offered)
  return [first, random.pick(offered.filter((product) => product !== first))]
}

export const saleLine = ({ name }: Product, quantity: number | string, price: number | string) =>
  `${name}: ${quantity} × ${price}`

/** The lines of a cart or an invoice by what its fields say. */
export async function linesOf(table: Locator, products: readonly Product[], price: string) {
  const lines = products.map(async (product) => {
    const quantities = await table.getByLabel(`كمية ${product.name}`, { exact: true }).all()
    const prices = table.getByLabel(`${price} ${product.name}`, { exact: true })
    return Promise.all(
      quantities.map(async (quantity, index) =>
        saleLine(product, await digitsIn(quantity), await digitsIn(prices.nth(index))),
      ),
    )
  })
  return (await Promise.all(lines)).flat().sort()
}
