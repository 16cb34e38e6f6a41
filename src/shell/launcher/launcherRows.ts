import type { NavigationItem } from './navigationTree'

export type LauncherRowEntry = { key: string; item: NavigationItem }

export const launcherRowId = (key: string) => `more-row-${key.replace(/[^A-Za-z0-9_-]/g, '_')}`

export const LAUNCHER_MARGIN = 24
const LAUNCHER_MAX_WIDTH = 800
const LAUNCHER_COLUMN_WIDTH = 196

export const launcherWidth = (windowWidth: number) => Math.min(LAUNCHER_MAX_WIDTH, windowWidth - 2 * LAUNCHER_MARGIN)
export const launcherColumns = (width: number, sections: number) =>
  Math.max(1, Math.min(4, sections, Math.floor(width / LAUNCHER_COLUMN_WIDTH)))
