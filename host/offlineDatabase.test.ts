import { randomBytes } from 'node:crypto'
import { mkdtemp, readdir, readFile, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { OfflineDatabase } from './offlineDatabase'

const key = randomBytes(32)
let folder: string
let file: string
const opened: OfflineDatabase[] = []

beforeEach(async () => {
  folder = await mkdtemp(join(tmpdir(), 'kestav-store-'))
  file = join(folder, 'business.sqlite.enc')
})
afterEach(async () => {
  await Promise.all(opened.splice(0).map((store) => store.close()))
  await rm(folder, { recursive: true, force: true })
})

async function open(withKey: Uint8Array = key) {
  const store = await OfflineDatabase.open(file, withKey)
  opened.push(store)
  return store
}
const put = (store: OfflineDatabase, name: string, value = 'x') =>
  store.write(() => store.run('INSERT INTO metadata VALUES (?, ?)', [name, value]))
const names = (store: OfflineDatabase) =>
  store
    .all<{ key: string }>("SELECT key FROM metadata WHERE key <> 'device' ORDER BY key")
    .map((row) => row.key)
    .join()

/** Makes the next disk writes fail, as a full disk does: the file's name is taken by a folder. */
async function blockDisk() {
  const image = await readFile(file)
  await rm(file)
  await import('node:fs/promises').then(({ mkdir }) => mkdir(join(file, 'in the way'), { recursive: true }))
  return async () => {
    await rm(file, { recursive: true })
    await writeFile(file, image)
  }
}

test('a store opens again with its data and its device, and leftovers of a killed write go', async () => {
  const first = await open()
  const device = first.one("SELECT value FROM metadata WHERE key = 'device'")
  await put(first, 'kept')
  await writeFile(`${file}.0b5c.tmp`, 'half a store')
  const second = await open()
  expect(names(second)).toBe('kept')
  expect(second.one("SELECT value FROM metadata WHERE key = 'device'")).toEqual(device)
  expect(await readdir(folder)).toEqual(['business.sqlite.enc'])
})
test('x', async () => {
  const store = await open()
  const free = await blockDisk()
  const results = Promise.allSettled([put(store, 'a'), put(store, 'b'), put(store, 'c')])
  console.log(await results)
  console.log(names(store))
  await free()
  await put(store, 'd')
  console.log(names(store), names(await open()))
})
