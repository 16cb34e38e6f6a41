import { homedir } from 'node:os'
import { join } from 'node:path'

/** What the build and the environment decide. What the user decides is in the settings file (`config.ts`). */

export const APP_NAME = 'KESTAV Management'

/** Folder of everything that the application keeps for this user. */
export function userDataDirectory(): string {
  const override = process.env.KESTAV_USER_DATA_DIR
  if (override) return override
  const base =
    process.platform === 'win32'
      ? (process.env.APPDATA ?? join(homedir(), 'AppData', 'Roaming'))
      : (process.env.XDG_CONFIG_HOME ?? join(homedir(), '.config'))
  return join(base, APP_NAME)
}

/** Folder of the browser's files. On Windows it stays on this computer, where the user data may follow the user. */
export function browserDirectory(): string {
  const { KESTAV_USER_DATA_DIR, LOCALAPPDATA } = process.env
  const isApart = process.platform === 'win32' && !KESTAV_USER_DATA_DIR && LOCALAPPDATA
  return join(isApart ? join(LOCALAPPDATA, APP_NAME) : userDataDirectory(), 'browser')
}

/** The server while the settings file names none. A variable that is set but empty means none, not the built-in one. */
export const environmentServer = (): string => process.env.KESTAV_SERVER_URL ?? (PACKAGED ? DEFAULT_SERVER_URL : '')

/** What only a development build listens to. */
export function developmentOptions() {
  if (PACKAGED) return {}
  const { KESTAV_PAGE_URL, KESTAV_HEADLESS, KESTAV_DEBUG_PORT, KESTAV_DIALOG_ANSWERS } = process.env
  return {
    /** A page served by a development tool, such as http://127.0.0.1:5173/. */
    devPage: KESTAV_PAGE_URL || undefined,
    headless: KESTAV_HEADLESS === '1',
    developerTools: true,
    /** Lets a test attach to the browser; 0 takes a free port. */
    debugPort: KESTAV_DEBUG_PORT ? Number(KESTAV_DEBUG_PORT) : undefined,
    /** A file whose answers the dialogs give instead of asking. */
    preparedAnswers: KESTAV_DIALOG_ANSWERS || undefined,
  }
}
