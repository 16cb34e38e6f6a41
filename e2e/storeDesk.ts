import type { Locator, Page } from '@playwright/test'
import { expect } from './application'

const WINDOWS = {
  pricing: 'Control+Shift+5',
  storeAnalytics: 'Control+Shift+6',
  productLinks: 'Control+Shift+7',
}

export async function openStoreWindow(page: Page, id: keyof typeof WINDOWS) {
  await page.keyboard.press(WINDOWS[id])
  const frame = page.locator(`[data-window="${id}"]`)
  await expect(frame).toHaveAttribute('data-state', 'open')
  return frame
}

/** Finds a product by its model in one of the window's pickers and takes it. */
export async function pick(window: Locator, picker: string, { sku }: { sku: string }) {
  await window.getByRole('combobox', { name: picker }).fill(sku)
  const found = window.page().getByRole('listbox', { name: `نتائج ${picker}` })
  await found.getByRole('option').filter({ hasText: sku }).first().click()
}
