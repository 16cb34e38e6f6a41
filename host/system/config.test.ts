import { readFile, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { testUserData } from '../../test/host/testDesktop'

let data: Awaited<ReturnType<typeof testUserData>>
const settingsFile = () => join(data.folder, 'kestav-management.json')
beforeEach(async () => {
  data = await testUserData()
})
afterEach(async () => {
  vi.unstubAllGlobals()
  vi.unstubAllEnvs()
  await data.remove()
})

/** As after a restart of the host. */
async function freshConfig(stored?: string) {
  if (stored !== undefined) await writeFile(settingsFile(), stored)
  vi.resetModules()
  return import('./config')
}

test.each([
  { name: 'no file', serverUrl: null },
  {
    name: 'no file, an address in the environment',
    variable: 'https://Env.example/',
    serverUrl: 'https://env.example',
  },
  { name: 'an environment address with a path', variable: 'https://env.example/app', serverUrl: null },
  {
    name: 'a valid address is used as stored',
    stored: { serverUrl: ' HTTPS://A.example ' },
    serverUrl: ' HTTPS://A.example ',
  },
  {
    name: 'an invalid address',
    stored: { serverUrl: 'a.example' },
    variable: 'https://env.example',
    serverUrl: 'https://env.example',
  },
  { name: 'an address of another kind', stored: { serverUrl: 5 }, serverUrl: null },
])('$name', async ({ stored, variable, serverUrl }) => {
  if (variable !== undefined) vi.stubEnv('KESTAV_SERVER_URL', variable)
  const config = await freshConfig(stored && JSON.stringify(stored))
  expect(await config.getServerUrl()).toBe(serverUrl)
})

test('bad fields read as empty, the others keep their values', async () => {
  const config = await freshConfig('{"lastTenantSlug":"noor","lastUsername":["x"],"old":1}')
  expect(await config.getConfig()).toEqual({
    serverUrl: null,
    lastTenantSlug: 'noor',
    lastUsername: null,
    appVersion: APP_VERSION,
  })
})

test('only broken JSON is worth a warning', async () => {
  const warn = vi.spyOn(console, 'warn').mockImplementation(() => {})
  expect(await (await freshConfig('[]')).getServerUrl()).toBe(null)
  expect(warn).not.toHaveBeenCalled()
  expect(await (await freshConfig('{')).getServerUrl()).toBe(null)
  expect(warn).toHaveBeenCalledWith('[config] unreadable settings file, starting fresh')
})

test('two changes at once are both kept', async () => {
  const config = await freshConfig()
  await Promise.all([
    config.setServerUrl('https://a.example'),
    config.rememberIdentity({ tenantSlug: 'noor', username: 'سارة' }),
  ])
  const file = { serverUrl: 'https://a.example', lastTenantSlug: 'noor', lastUsername: 'سارة' }
  expect(await readFile(settingsFile(), 'utf8')).toBe(JSON.stringify(file, null, 2))
})

test('a failed save changes nothing, and the next one works', async () => {
  const config = await freshConfig('{"serverUrl":"https://a.example"}')
  await config.getConfig()
  vi.stubEnv('KESTAV_USER_DATA_DIR', join(settingsFile(), 'below-a-file'))
  await expect(config.setServerUrl('https://b.example')).rejects.toThrow()
  vi.stubEnv('KESTAV_USER_DATA_DIR', data.folder)
  expect((await config.rememberIdentity({ tenantSlug: 'n', username: 'u' })).serverUrl).toBe('https://a.example')
})
