import type { Connection } from './protocol'

/** Everything that a page can ask the user for, except writing to the clipboard, which copy buttons need. */
const REFUSED = [
  'accelerometer',
  'ambient-light-sensor',
  'background-fetch',
  'background-sync',
  'camera',
  'captured-surface-control',
  'clipboard-read',
  'display-capture',
  'geolocation',
  'gyroscope',
  'hand-tracking',
  'idle-detection',
  'keyboard-lock',
  'local-fonts',
  'magnetometer',
  'microphone',
  'midi',
  'nfc',
  'notifications',
  'payment-handler',
  'periodic-background-sync',
  'persistent-storage',
  'pointer-lock',
  'push',
  'screen-wake-lock',
  'smart-card',
  'speaker-selection',
  'storage-access',
  'system-wake-lock',
  'top-level-storage-access',
  'web-app-installation',
  'web-printing',
  'window-management',
]

/** Refuses for every page, without a question. Only the main page may read the clipboard, for its paste buttons. */
export async function refusePermissions(browser: Connection, pageOrigin: string): Promise<void> {
  // A browser need not know every name.
  const refusals = REFUSED.map((name) =>
    browser.send('Browser.setPermission', { permission: { name }, setting: 'denied' }).catch(() => {}),
  )
  await Promise.all(refusals)
  const permission = { name: 'clipboard-read' }
  await browser.send('Browser.setPermission', { permission, setting: 'granted', origin: pageOrigin })
}

export async function setMediaPermission(browser: Connection, pageOrigin: string, isGranted: boolean): Promise<void> {
  const setting = isGranted ? 'granted' : 'denied'
  for (const name of ['camera', 'microphone']) {
    await browser.send('Browser.setPermission', { permission: { name }, setting, origin: pageOrigin })
  }
}
