import { randomUUID } from 'node:crypto'
import { cp, mkdtemp, readdir, readFile, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, test } from 'vitest'
import type { KestavResponse } from '../../shared/ipc'
import { fillDisk } from '../../test/platform/fullDisk'
import { SESSION_PATH } from './offlineContext'
import { createOfflineRuntime } from './offlineRuntime'

const session = {
  user: { id: 4, name: 'زينب', username: 'zainab', role: null },
  tenant: { id: 7, slug: 'rafidain', name: null, business_type: 'retail' },
  branch: null,
  roles: [],
  permissions: [],
  session_max_age_seconds: 3600,
}
const confirmed: KestavResponse = { ok: true, status: 200, data: { ok: true, session } }

let folder: string
let server: string | null
let hasSecrets: boolean
let answer: KestavResponse | Promise<KestavResponse>
const started: ReturnType<typeof createOfflineRuntime>[] = []

/** A start of the application on the same user data; several stand for several runs. */
function start(directory = folder) {
  const runtime = createOfflineRuntime({
    directory: () => directory,
    secrets: () => ({
      available: () => hasSecrets,
      encrypt: (text) => Buffer.from(`mine:${text}`),
      decrypt(data) {
        const text = Buffer.from(data).toString()
        if (!text.startsWith('mine:')) throw new Error('not this user')
        return text.slice('mine:'.length)
      },
    }),
    serverUrl: async () => server,
  })
  started.push(runtime)
  return { ...runtime, engine: () => runtime.getOfflineEngine(async () => answer) }
}
async function signIn(app: ReturnType<typeof start>) {
  answer = confirmed
  const engine = await app.engine()
  await engine.request({ method: 'GET', path: SESSION_PATH })
  await app.enableOfflineAccess()
  return engine
}

beforeEach(async () => {
  folder = await mkdtemp(join(tmpdir(), 'kestav-offline-'))
  server = 'https://one.example'
  hasSecrets = true
})
afterEach(async () => {
  await Promise.allSettled(started.splice(0).map(async (runtime) => (await runtime.getOfflineStore()).close()))
  await rm(folder, { recursive: true, force: true })
})

test('the next run finds the signed-in user', async () => {
  await signIn(start())
  expect((await readdir(folder)).sort()).toEqual(['business.sqlite.enc', 'key.dpapi'])
  expect((await start().engine()).context()?.session.user.name).toBe('زينب')
})

test.each([
  {
    name: 'a lost key',
    damage: () => rm(join(folder, 'key.dpapi')),
    message: 'مفتاح الأوفلاين مفقود؛ لم تُحذف قاعدة البيانات.',
  },
  {
    name: "another user's key",
    damage: () => writeFile(join(folder, 'key.dpapi'), 'theirs'),
    message: 'تعذّر فتح مفتاح الأوفلاين؛ بياناتك محفوظة وتحتاج إلى استعادة المفتاح.',
  },
  {
    name: 'a short key',
    damage: () => writeFile(join(folder, 'key.dpapi'), 'mine:AAAA'),
    message: 'مفتاح بيانات الأوفلاين غير صالح.',
  },
  {
    name: 'a pointer out of the folder',
    damage: () => writeFile(join(folder, 'current.json'), '{"file":"../x","key":"key.dpapi"}'),
    message: 'مرجع بيانات الاستعادة غير صالح',
  },
  {
    name: 'no protection for secrets',
    damage: async () => {
      hasSecrets = false
    },
    message: 'حماية Windows غير متاحة؛ لم يُفعّل تخزين بيانات الأوفلاين.',
  },
])('$name: nothing opens, nothing is overwritten, and the status says why', async ({ damage, message }) => {
  await signIn(start())
  const store = await readFile(join(folder, 'business.sqlite.enc'))
  await damage()
  const names = await readdir(folder)
  const app = start()
  await expect(app.engine()).rejects.toThrow(message)
  await app.flushOfflineWrites()
  expect(app.unavailableStatus()).toMatchObject({ available: false, error: message, operations: [] })
  expect(await readdir(folder)).toEqual(names)
  expect(store.equals(await readFile(join(folder, 'business.sqlite.enc')))).toBe(true)
})

test('a sign-out holds against late answers and over restarts, until the next sign-in', async () => {
  const app = start()
  const engine = await signIn(app)
  let arrive: (response: KestavResponse) => void = () => {}
  answer = new Promise((resolve) => {
    arrive = resolve
  })
  const check = engine.request({ method: 'GET', path: SESSION_PATH })
  const signedOut = app.deactivateOffline()
  arrive(confirmed)
  // The gateway lifts the marker after every session check that the server has confirmed.
  await check.then(app.enableOfflineAccess)
  await signedOut
  expect(engine.context()).toBeNull()
  expect(await readdir(folder)).toContain('access.disabled')

  const next = start()
  expect((await next.engine()).context()).toBeNull()
  await signIn(next)
  expect(await readdir(folder)).not.toContain('access.disabled')
  expect((await start().engine()).context()).not.toBeNull()
})

test('a sign-out on a full disk lasts, and its trouble is forgotten with the next good write', async () => {
  const app = start()
  const engine = await signIn(app)
  const disk = fillDisk()
  try {
    await app.deactivateOffline()
    await signIn(app).catch(app.recordOfflineIssue)
  } finally {
    disk.empty()
  }
  expect((await start().engine()).context()).toBeNull()
  expect(engine.status().error).toBe('تعذّر حفظ بيانات الأوفلاين؛ راجع التخزين المحلي.')
  await signIn(app)
  expect([engine.status().error, app.unavailableStatus().error]).toEqual([null, null])
})

test('killed between marker and store, a sign-out still holds for everybody who asks first', async () => {
  await signIn(start())
  await writeFile(join(folder, 'access.disabled'), 'signed out')
  const app = start()
  const engines = await Promise.all([app.engine(), app.engine(), app.engine()])
  expect(new Set(engines).size).toBe(1)
  expect(engines[0]?.context()).toBeNull()
})

test('a sign-out while the engine is being made holds', async () => {
  await signIn(start())
  const app = start()
  await app.getOfflineStore()
  const making = app.engine()
  await app.deactivateOffline()
  expect((await making).context()).toBeNull()
})

test('each server address has its engine, and none without an address', async () => {
  const app = start()
  const one = await app.engine()
  expect(await app.engine()).toBe(one)
  server = 'https://two.example'
  expect((await app.engine()).serverUrl).toBe(server)
  server = null
  await expect(app.engine()).rejects.toThrow('حدد خادم KESTAV أولاً.')
})

test('a restored slot takes over at once and in later runs; a mismatched pair changes nothing', async () => {
  const other = await mkdtemp(join(tmpdir(), 'kestav-restored-'))
  await signIn(start(other))
  const slot = randomUUID()
  const names = { file: `slot-${slot}.sqlite.enc`, key: `slot-${slot}.dpapi` }
  await cp(join(other, 'business.sqlite.enc'), join(folder, names.file))
  await cp(join(other, 'key.dpapi'), join(folder, names.key))
  await rm(other, { recursive: true })

  const app = start()
  expect((await app.engine()).context()).toBeNull()
  const mismatched = { ...names, key: `slot-${randomUUID()}.dpapi` }
  await expect(app.activateOfflineSlot(mismatched)).rejects.toThrow('مرجع بيانات الاستعادة غير صالح')
  expect((await app.engine()).context()).toBeNull()
  await app.activateOfflineSlot(names)
  expect((await app.engine()).context()).not.toBeNull()
  expect((await start().engine()).context()).not.toBeNull()
})
