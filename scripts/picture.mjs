// Runs the application without a window, signs in and saves a picture of what a person would see.
// picture.mjs FILE PASSWORD; the user-data folder comes from KESTAV_USER_DATA_DIR.
import { join } from 'node:path'
import { launchApplication } from './launch.mjs'

const [file, password] = process.argv.slice(2)
const { page, close } = await launchApplication({ userData: process.env.KESTAV_USER_DATA_DIR })
try {
  await page.getByLabel('كلمة المرور').fill(password)
  await page.getByRole('button', { name: 'تسجيل الدخول' }).click()
  await page.getByRole('button', { name: 'الطلبات', exact: true }).click()
  await page.getByRole('dialog', { name: 'إدارة الطلبات' }).locator('tr[data-id]').first().waitFor()
  // The window has come to rest.
  await page.evaluate(() => {
    const ends = ({ effect }) => effect.getComputedTiming().endTime !== Number.POSITIVE_INFINITY
    return Promise.allSettled(
      document
        .getAnimations()
        .filter(ends)
        .map(({ finished }) => finished),
    )
  })
  await page.screenshot({ path: file })
  console.log(`Signed in. The window: ${join(file)}`)
} finally {
  await close()
}
