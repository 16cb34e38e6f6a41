/*
 * Takes backup and restore from end to end, with a real offline store in a test folder, a server
 * that answers each request with a session, and scripted dialogs. `branch` decides whose session
 * the server reports, `host.answers.file` the chosen file and `host.answers.box` the pressed
 * button. Desktop and server are new for each test, while the folder lasts for the whole run, so a
 * test has to remove what would hinder the next.
 */
import { readdir, readFile, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { afterAll, afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import { testDesktop, testServer, testUserData } from '../../test/host/testDesktop'
import { sendKestavRequest } from '../offline/gateway'
import { flushOfflineWrites, getOfflineStore } from '../offline/offlineRuntime'
import { setServerUrl } from '../system/config'
import { exportBackup, restoreBackup } from './backupRuntime'

const key = '["/orders/data",[]]'
const PASSWORD = 'كلمة حماية طويلة'
const session = {
  user: { id: 2, name: 'سارة', username: 'sara', role: null },
  tenant: { id: 1, slug: 'noor', name: null, business_type: 'retail' },
  branch: { id: 3, name: 'الكرادة' },
  roles: [],
  permissions: ['view_pos'],
  session_max_age_seconds: 86_400,
}
const signIn = () => sendKestavRequest({ method: 'GET', path: '/api/v1/desktop/auth/session' })

let server: Awaited<ReturnType<typeof testServer>>
let data: Awaited<ReturnType<typeof testUserData>>
let host: ReturnType<typeof testDesktop>
let branch: number
beforeAll(async () => {
  vi.spyOn(console, 'log').mockImplementation(() => {})
  data = await testUserData()
})
afterAll(async () => {
  await flushOfflineWrites()
  await data.remove()
})
beforeEach(async () => {
  host = testDesktop()
  host.answers.file = join(data.folder, 'a.kestavbackup')
  // Button 1 confirms the restore; 0 declines it.
  host.answers.box = async () => 1
  branch = 3
  server = await testServer((_, response) => {
    // Reads `branch` at each request, so a test can change the account without a new server.
    const reply = { ok: true, session: { ...session, branch: { id: branch, name: 'x' } } }
    response.writeHead(200, { 'content-type': 'application/json' }).end(JSON.stringify(reply))
  })
  await setServerUrl(server.url)
})
afterEach(() => server.close())

test('a backup brings local data back, but only to the account that it came from', async () => {
  // Before the first sign-in there is no account that the backup could belong to.
  await expect(exportBackup(PASSWORD)).rejects.toThrow('حدّث جلسة الدخول قبل نسخ البيانات المحلية')
  await signIn()
  const store = await getOfflineStore()
  const { value: scope } = store.one<{ value: string }>("SELECT value FROM metadata WHERE key = 'active'") ?? {
    value: '',
  }
  // The row to look for after the restore, stored under the account that is signed in.
  await store.write(() => store.run("INSERT INTO responses VALUES (?, ?, '[1]', 5)", [scope, key]))
  expect(await exportBackup(PASSWORD)).toEqual({ saved: true })
  // Wrong password, declined question and foreign branch must each leave this listing as it is.
  const before = await readdir(join(data.folder, 'offline'))

  await expect(restoreBackup('another long password')).rejects.toThrow('كلمة الحماية غير صحيحة أو النسخة تالفة')
  host.answers.box = async () => 0
  expect(await restoreBackup(PASSWORD)).toEqual({ restored: false })
  host.answers.box = async () => 1
  // No new sign-in follows: the restore learns from the server itself which account is active.
  branch = 4
  await expect(restoreBackup(PASSWORD)).rejects.toThrow('النسخة تخص خادماً أو حساباً أو فرعاً')
  expect(await readdir(join(data.folder, 'offline'))).toEqual(before)

  branch = 3
  expect(await restoreBackup(PASSWORD)).toEqual({ restored: true })
  const restored = await getOfflineStore()
  // A restore puts another store object in place, so code must fetch the store again and not hold
  // on to an old one.
  expect(restored).not.toBe(store)
  expect(restored.all('SELECT key, body FROM responses')).toEqual([{ key, body: '[1]' }])
  expect(await readdir(join(data.folder, 'offline'))).toHaveLength(before.length + 3)

  // With the server gone the account cannot be confirmed, so the restore must stop before it
  // writes any file.
  server.close()
  const slots = await readdir(join(data.folder, 'offline'))
  await expect(restoreBackup(PASSWORD)).rejects.toThrow('سجّل الدخول واتصل بالسيرفر قبل الاستعادة')
  expect(await readdir(join(data.folder, 'offline'))).toEqual(slots)
})

test('a damaged or foreign file is refused, and only one backup runs at a time', async () => {
  await signIn()
  await exportBackup(PASSWORD)
  const file = host.answers.file ?? ''
  const bytes = await readFile(file)
  // Flips a single bit in the last byte, which must be enough for the file to be refused.
  bytes[bytes.length - 1] = (bytes.at(-1) ?? 0) ^ 1
  await writeFile(file, bytes)
  await expect(restoreBackup(PASSWORD)).rejects.toThrow('كلمة الحماية غير صحيحة أو النسخة تالفة؛ لم تُستبدل بياناتك')
  // A sealed store file is encrypted too but lacks the backup's marker. It fails before any key is
  // derived, hence the other message.
  const storeFile = (await readdir(join(data.folder, 'offline'))).find((name) => name.endsWith('.sqlite.enc')) ?? ''
  host.answers.file = join(data.folder, 'offline', storeFile)
  await expect(restoreBackup(PASSWORD)).rejects.toThrow('ملف النسخة أو كلمة الحماية غير صالحين')

  // Deliberately not awaited, so that it is still running when the export starts. The chosen file
  // is still the foreign one, so this restore fails as well, and its rejection has to be caught
  // below.
  const first = restoreBackup(PASSWORD)
  await expect(exportBackup(PASSWORD)).rejects.toThrow('توجد عملية نسخ أو استعادة جارية')
  await expect(first).rejects.toThrow()
})

test('what stands in the way is named: the place of the file, or whose work waits', async () => {
  // Leaves one pending operation under branch 9 and then returns to branch 3, so the waiting work
  // belongs to an account other than the one that restores.
  branch = 9
  await signIn()
  const store = await getOfflineStore()
  const id = store.metadata('active') ?? ''
  await store.write(() => store.run("INSERT INTO operations VALUES ('a', ?, '{}', '', 0, 1, 'pending', '', '')", [id]))
  branch = 3
  await signIn()
  await exportBackup(PASSWORD)
  // Unsent work of another account blocks the restore, and the message says whose it is. `x` is
  // the branch name that the server gives to every branch.
  await expect(restoreBackup(PASSWORD)).rejects.toThrow('تخص سارة في x')
  // The store outlives this test, so the pending row must not stay behind.
  await store.write(() => store.run('DELETE FROM operations'))
  // A file, no folder.
  host.answers.file = join(host.answers.file ?? '', 'b.kestavbackup')
  // Saving and reading fail for the same reason here, but each must be reported in its own words.
  await expect(exportBackup(PASSWORD)).rejects.toThrow('تعذر حفظ النسخة في هذا المكان')
  await expect(restoreBackup(PASSWORD)).rejects.toThrow('تعذر قراءة ملف النسخة')
})
