/*
 * Builds the application, starts it on a throwaway profile against a given development server and
 * signs in, so that a benchmark gets a page ready for work. The build has to run first, as the
 * launch takes its output folder. The caller ends everything through the returned close.
 */
import { spawnSync } from 'node:child_process'
import { mkdtemp, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import type { Page } from '@playwright/test'
import type { DevServer } from '../dev/server/server'
import { launchApplication } from '../scripts/launch.mjs'

const BUILD = '.cache/bench/application'
/**
 * Has to match the number of windows the application prepares: with a larger one allPrepared waits
 * for ever.
 */
export const WINDOWS = 17

export const buildApplication = () => spawnSync('node', ['scripts/build.mjs', '--out', BUILD], { stdio: 'inherit' })

/** The application at work for an administrator. Closing it closes the server, too. */
export async function openSignedIn(server: DevServer) {
  const userData = await mkdtemp(join(tmpdir(), 'kestav-bench-'))
  const settings = { serverUrl: server.url, lastTenantSlug: server.company.slug, lastUsername: 'zainab.k' }
  await writeFile(join(userData, 'kestav-management.json'), JSON.stringify(settings))
  const { page, host, close } = await launchApplication({ userData, dist: BUILD })
  await page.getByLabel('كلمة المرور').fill(server.company.password)
  await page.getByRole('button', { name: 'تسجيل الدخول' }).click()
  await page.getByRole('navigation', { name: 'النوافذ' }).waitFor()
  return {
    page,
    host,
    async close() {
      // The application goes first, so it does not lose its server while running; its profile is
      // removed last.
      await close()
      await server.close()
      await rm(userData, { recursive: true, force: true, maxRetries: 5 })
    },
  }
}

export async function allPrepared(page: Page) {
  while ((await page.locator('[data-window]').count()) < WINDOWS) await wait(200)
}
