import type { ChildProcess } from 'node:child_process'
import type { Browser, Page } from '@playwright/test'

export type RunningApplication = {
  page: Page
  browser: Browser
  host: ChildProcess
  exited: Promise<unknown>
  /** What the host has printed so far. */
  output(): string
  close(): Promise<void>
}
export function launchApplication(options: {
  userData: string
  env?: Record<string, string>
  dist?: string
}): Promise<RunningApplication>
export function attachToApplication(
  profile: string,
  isRunning?: () => boolean,
): Promise<Pick<RunningApplication, 'page' | 'browser'>>
