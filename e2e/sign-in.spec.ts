import { expect, openWindow, signIn, test } from './application'

test('signs in through the real host and opens a window', async ({ page }) => {
  await openWindow(page, 'الطلبات', 'إدارة الطلبات')
})

test.describe('signed out', () => {
  test.use({ user: null })

  test('a wrong password is refused and the next try works', async ({ page, server }) => {
    await page.getByLabel('كلمة المرور').fill('wrong')
    await page.getByRole('button', { name: 'تسجيل الدخول' }).click()
    await expect(page.getByRole('alert')).toContainText('بيانات الدخول غير صحيحة')
    await expect(page.getByLabel('كلمة المرور')).toHaveValue('')
    await signIn(page, server, 'zainab.k')
  })
})
