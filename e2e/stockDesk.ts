import type { Locator, Page } from '@playwright/test'
import { optionQuantity, type Product } from '../dev/server/company/products'
import type { DevServer } from '../dev/server/server'
import { expect, openWindow } from './application'

const BASE = '/api/v1/desktop/stock-operations'

/** The stock operations, as the storekeeper uses them. */
export async function openStock(page: Page) {
  const frame = await openWindow(page, 'المنتجات', 'المنتجات')
  await frame.getByRole('tab', { name: 'إدارة المخزون' }).click()
  const sections = frame.getByRole('tablist', { name: 'أقسام إدارة المخزون' })
  return {
    frame,
    sheet: frame.getByRole('complementary'),
    section: (label: string) => sections.getByRole('tab', { name: label, exact: true }).click(),
    /** Finds the row of a product without options in the shown table. */
    async find(sku: string): Promise<Locator> {
      await frame.getByRole('searchbox').fill(sku)
      await expect(frame.getByRole('row')).toHaveCount(2)
      const row = frame.getByRole('row').filter({ hasText: sku })
      await expect(row.getByRole('button', { name: /^إجراءات/ })).toBeEnabled()
      return row
    },
    async act(row: Locator, action: string) {
      await row.getByRole('button', { name: /^إجراءات/ }).click()
      await page.getByRole('menuitem', { name: action }).click()
    },
  }
}

/** Gives the reason and sends the open form. */
export async function confirmOperation(form: Locator, button: string, reason = 'طلب المعرض') {
  await form.getByLabel(/^(السبب|سبب)/).fill(reason)
  await form.getByRole('button', { name: button }).click()
}

type Line = { product_id: number; quantity: number; received: number; residual: number }

/** Pieces of a product in all branches, and on their way between them. */
export async function piecesOf({ url, signIn }: DevServer, { id, options }: Product) {
  const headers = { cookie: signIn() }
  const read = async (path: string) => {
    const reply = await fetch(`${url}${BASE}${path}`, { headers })
    return ((await reply.json()) as { data: unknown }).data
  }
  const { items } = (await read('/transfers?kind=branch&page_size=100')) as { items: { id: number }[] }
  const transfers = (await Promise.all(items.map(({ id }) => read(`/branch/transfers/${id}`)))) as { lines: Line[] }[]
  const onTheWay = transfers
    .flatMap(({ lines }) => lines)
    .filter(({ product_id }) => product_id === id)
    .reduce((sum, { residual }) => sum + residual, 0)
  const inBranches = options.reduce((sum, option) => sum + optionQuantity(option, null), 0)
  return { inBranches, onTheWay, all: inBranches + onTheWay }
}
