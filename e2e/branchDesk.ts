import type { Page } from '@playwright/test'
import type { Company } from '../dev/server/company/company'
import { quantityOf } from '../dev/server/company/products'
import { expect } from './application'

export async function openBranches(page: Page) {
  await page.keyboard.press('Control+Shift+2')
  const frame = page.locator('[data-window="branches"]')
  await expect(frame).toHaveAttribute('data-state', 'open')
  return {
    frame,
    details: frame.getByRole('region', { name: 'تفاصيل الفرع' }),
    tab: (name: string) => frame.getByRole('tab', { name, exact: true }).click(),
    row: (name: string) => frame.getByRole('row', { name }),
  }
}

/** All that the company owns in boxes and on shelves, wherever it is. */
export const belongings = ({ books, products }: Company) => ({
  money: books.treasury.rows.reduce((sum, { id }) => sum + books.balance({ treasury: id }), 0),
  pieces: products.rows.reduce((sum, product) => sum + quantityOf(product, null), 0),
})
