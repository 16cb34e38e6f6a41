import { desktopBridge, isDesktop } from './bridge'
import { KestavApiError } from './errors'

/** Opens a page of the web application: in the system browser, or in a new tab when the page itself runs in one. */
export async function openServerPage(path: string): Promise<void> {
  if (!isDesktop()) return void window.open(path, '_blank', 'noopener')
  await desktopBridge()
    .app.openInKestav(path)
    .catch((error) => {
      const message = 'تعذر فتح الصفحة في متصفح الجهاز. تحقق من المتصفح الافتراضي.'
      throw new KestavApiError('refused', { message, detail: String(error) })
    })
}
