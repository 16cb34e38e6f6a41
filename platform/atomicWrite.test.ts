import fs from 'node:fs'
import { chmod, mkdir, mkdtemp, readdir, readFile, rm, stat, writeFile } from 'node:fs/promises'
import { syncBuiltinESMExports } from 'node:module'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { atomicWrite, replaceFile } from './atomicWrite'

let folder: string
beforeEach(async () => {
  folder = await mkdtemp(join(tmpdir(), 'kestav-write-'))
})
afterEach(() => rm(folder, { recursive: true, force: true }))

test('a write replaces the whole file and leaves nothing beside it', async () => {
  const file = join(folder, 'deep', 'settings.json')
  await atomicWrite(file, 'long old text')
  await chmod(file, 0o644)
  await atomicWrite(file, 'نص')
  expect(await readFile(file, 'utf8')).toBe('نص')
  if (process.platform !== 'win32') expect((await stat(file)).mode & 0o777).toBe(0o600)
  expect(await readdir(join(folder, 'deep'))).toEqual(['settings.json'])
})

test('a failed write leaves the old state and no temporary file', async () => {
  const occupied = join(folder, 'occupied')
  await mkdir(occupied)
  await writeFile(join(occupied, 'child'), '')
  await expect(atomicWrite(occupied, 'x')).rejects.toThrow()
  expect(await readdir(folder)).toEqual(['occupied'])
})

test('a locked file is tried seven times with growing waits, another failure once', async () => {
  const attempt = async (code: string, failures: number) => {
    const waits: number[] = []
    let tries = 0
    const move = async () => {
      if (++tries <= failures) throw Object.assign(new Error(code), { code })
    }
    const outcome = await replaceFile('a', 'b', move, async (ms) => waits.push(ms)).then(
      () => 'moved',
      (error) => error.code,
    )
    return { outcome, tries, waits }
  }
  expect(await attempt('EBUSY', 2)).toEqual({ outcome: 'moved', tries: 3, waits: [40, 80] })
  expect(await attempt('EPERM', 9)).toEqual({ outcome: 'EPERM', tries: 7, waits: [40, 80, 160, 320, 640, 640] })
  expect(await attempt('ENOENT', 1)).toEqual({ outcome: 'ENOENT', tries: 1, waits: [] })
})

test('a finished write outlives a power cut: the new name is on disk too', async () => {
  const { open, rename } = fs.promises
  const steps: string[] = []
  fs.promises.open = async (path, ...rest) => {
    const handle = await open(path, ...rest)
    const { sync } = handle
    handle.sync = async () => {
      await sync.call(handle)
      steps.push(`sync ${path === folder ? 'folder' : 'file'}`)
    }
    return handle
  }
  fs.promises.rename = async (...paths) => {
    await rename(...paths)
    steps.push('rename')
  }
  syncBuiltinESMExports()
  try {
    await atomicWrite(join(folder, 'sales'), 'x')
    expect(steps).toEqual(['sync file', 'rename', process.platform === 'win32' ? 'sync file' : 'sync folder'])
  } finally {
    Object.assign(fs.promises, { open, rename })
    syncBuiltinESMExports()
  }
})
