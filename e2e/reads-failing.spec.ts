import { WindowRegistry } from '../src/navigation/windowRegistry'
import { expect, test } from './application'

const windows = Object.values(WindowRegistry)
const ALWAYS = 1_000_000

test('every window says that it can’t be read, and is right by itself once it can', async ({ page, server }) => {
  await page.clock.install()
  server.next('/api/v1/desktop/auth', { times: ALWAYS })
  server.next('GET /', { before: 503, times: ALWAYS })
  const frame = (id: string) => page.locator(`[data-window="${id}"]`)
  const failure = (id: string) => frame(id).getByText('حدث خطأ في خادم KESTAV').first()
  async function visit(visited: (id: string) => Promise<void>) {
    for (const { id, shortcut } of windows) {
      await page.keyboard.press(`Control+${shortcut.replace('shift', 'Shift')}`)
      await expect(frame(id)).toHaveAttribute('data-state', 'open')
      await expect(async () => {
        await page.clock.runFor(2_000)
        await visited(id)
      }, id).toPass()
    }
  }
  await visit(async (id) => {
    await expect(failure(id)).toBeVisible({ timeout: 300 })
    // Nothing is known, so there is nothing to add up and nothing that is missing. A till's cart may be empty.
    const untrue = frame(id).getByText(id === 'pos' ? /^لا (توجد|يوجد) / : /^0 د\.ع$|^لا (توجد|يوجد) /)
    await expect(untrue.filter({ visible: true })).toHaveCount(0, { timeout: 300 })
  })
  server.clearFaults()
  await visit((id) => expect(failure(id)).toBeHidden({ timeout: 300 }))
})
