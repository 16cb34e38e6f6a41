import type { Page } from '@playwright/test'
import type { Product } from '../dev/server/company/records'
import { expect, openWindow } from './application'

const EDITOR = 'فاتورة شراء جديدة'

/** The purchase editor, with a supplier chosen. */
export async function openPurchaseEditor(page: Page) {
  const frame = await openWindow(page, 'المشتريات', 'إدارة المشتريات')
  await expect(frame.getByRole('button', { name: EDITOR })).toBeVisible()
  await page.keyboard.press('Control+n')
  const editor = frame.getByRole('dialog', { name: EDITOR })
  await expect(editor.getByLabel('إضافة منتج')).toBeFocused()
  return {
    frame,
    editor,
    quantity: (product: Product) => editor.getByLabel(`كمية ${product.name}`, { exact: true }),
    cost: (product: Product) => editor.getByLabel(`سعر شراء ${product.name}`, { exact: true }),
    confirm: editor.getByTitle('Ctrl+Enter'),
    async chooseSupplier(name: string) {
      await editor.getByRole('combobox', { name: 'المورد' }).fill(name)
      await page.getByRole('listbox', { name: 'الموردون' }).getByRole('option', { name }).click()
    },
  }
}
