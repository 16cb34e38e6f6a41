import { desktopBridge, isDesktop } from './bridge'

/** Opens a page of the web application: in the system browser, or in a new tab when the page itself runs in one. */
export async function openServerPage(path: string): Promise<void> {
  if (isDesktop()) await desktopBridge().app.openInKestav(path)
  else window.open(path, '_blank', 'noopener')
}
