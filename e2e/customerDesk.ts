import type { Page } from '@playwright/test'
import { expect } from './application'

/** The customers window, as whoever follows the debts uses it. */
export async function openCustomers(page: Page) {
  const frame = page.getByRole('dialog', { name: 'العملاء', exact: true })
  // The same keys would close it again.
  if (!(await frame.isVisible())) await page.keyboard.press('Control+9')
  await expect(frame).toHaveAttribute('data-state', 'open')
  return {
    frame,
    file: (name: string) => frame.getByRole('complementary', { name, exact: true }),
    form: frame.getByRole('complementary', { name: 'إضافة عميل' }),
    async openFile(name: string) {
      await frame.getByRole('searchbox').fill(name)
      await frame.getByRole('row').filter({ hasText: name }).first().click()
      const file = frame.getByRole('complementary', { name, exact: true })
      await expect(file.getByRole('tablist')).toBeVisible()
      return file
    },
    async write(fields: { name: string; phone: string }) {
      await frame.getByRole('button', { name: 'إضافة عميل' }).click()
      const form = frame.getByRole('complementary', { name: 'إضافة عميل' })
      await form.getByLabel('اسم العميل').fill(fields.name)
      await form.getByLabel('رقم الهاتف').fill(fields.phone)
      return form
    },
  }
}
