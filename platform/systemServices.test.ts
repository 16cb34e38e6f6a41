import { mkdtemp, readdir, readFile, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, test, vi } from 'vitest'
import { claimFolder } from './singleInstance'
import { launchDetached, loginItem, openInSystemBrowser } from './systemServices'

test('a second claim of a folder brings the first holder forward, or waits for it to end', async () => {
  const folder = await mkdtemp(join(tmpdir(), 'claim-'))
  const comeForward = vi.fn(() => true)
  const release = await claimFolder(folder, comeForward)
  expect(await claimFolder(folder, vi.fn())).toBeNull()
  expect(comeForward).toHaveBeenCalledOnce()

  comeForward.mockReturnValue(false)
  const next = claimFolder(folder, vi.fn())
  await vi.waitFor(() => expect(comeForward).toHaveBeenCalledTimes(2))
  release?.()
  expect(await next).toBeTypeOf('function')
  ;(await next)?.()
  await rm(folder, { recursive: true })
})

test.runIf(process.platform === 'linux')('start at login is switched on for exactly this command', async () => {
  const folder = await mkdtemp(join(tmpdir(), 'login-'))
  vi.stubEnv('XDG_CONFIG_HOME', folder)
  const item = loginItem('My App', ['/usr/bin/node', '/opt/100% "app"/host.js'], '/icon.png')
  expect(await item.read()).toBe(false)
  await item.write(true)
  expect(await item.read()).toBe(true)
  expect(await loginItem('My App', ['/elsewhere'], '/icon.png').read()).toBe(false)
  expect(await readFile(join(folder, 'autostart', 'my-app.desktop'), 'utf8')).toContain(
    String.raw`Exec="/usr/bin/node" "/opt/100%% \\"app\\"/host.js"`,
  )
  await item.write(false)
  expect(await readdir(join(folder, 'autostart'))).toEqual([])
  vi.unstubAllEnvs()
  await rm(folder, { recursive: true })
})

test('what cannot be started or must not be opened is reported', async () => {
  await expect(launchDetached('/no/such/installer.exe')).rejects.toThrow('ENOENT')
  await expect(openInSystemBrowser('file:///etc/passwd')).rejects.toThrow('not opened')
})
