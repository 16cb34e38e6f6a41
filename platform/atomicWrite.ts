import { randomUUID } from 'node:crypto'
import { mkdir, open, readdir, readFile, rename, rm } from 'node:fs/promises'
import { basename, dirname, join } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'

/** The file ends up with exactly these bytes, on disk, or stays as it was. */
export async function atomicWrite(file: string, data: Uint8Array | string): Promise<void> {
  return atomicWriteParts(file, [typeof data === 'string' ? Buffer.from(data) : data])
}

/** The same for bytes that come in several pieces, which spares joining large ones. */
export async function atomicWriteParts(file: string, parts: Uint8Array[]): Promise<void> {
  await mkdir(dirname(file), { recursive: true })
  const temporary = `${file}.${randomUUID()}.tmp`
  try {
    const handle = await open(temporary, 'wx', 0o600)
    try {
      for (const part of parts) await handle.writeFile(part)
      await handle.sync()
    } finally {
      await handle.close()
    }
    await replaceFile(temporary, file)
  } catch (error) {
    await rm(temporary, { force: true })
    throw error
  }
  await syncName(file)
}

/** Deletes the file, if there is one. Emptied first, it holds nothing even if a power cut brings its name back. */
export async function eraseFile(file: string): Promise<void> {
  try {
    const handle = await open(file, 'r+')
    try {
      await handle.truncate()
      await handle.sync()
    } finally {
      await handle.close()
    }
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code === 'ENOENT') return
    throw error
  }
  await rm(file, { force: true })
}

/**
 * The file's bytes may be on disk and its new name not: a power cut would bring back what stood there before. The name
 * is kept by the folder. Windows lets nobody sync a folder; there the renamed file is synced once more, and the
 * system's log takes the rename along.
 */
export async function syncName(file: string): Promise<void> {
  await patiently(async () => {
    const handle = process.platform === 'win32' ? await open(file, 'r+') : await open(dirname(file), 'r')
    try {
      await handle.sync()
    } finally {
      await handle.close()
    }
  })
}

const BLOCKED = ['EPERM', 'EBUSY', 'EACCES']

/** Virus scanners and indexers hold a file for moments; whoever needs it waits for them, 2.2 seconds at most. */
async function patiently<T>(task: () => Promise<T>, pause: (ms: number) => Promise<unknown> = wait): Promise<T> {
  for (let attempt = 0; ; attempt++) {
    try {
      return await task()
    } catch (error) {
      if (attempt === 6 || !BLOCKED.includes((error as NodeJS.ErrnoException).code ?? '')) throw error
      await pause(Math.min(40 * 2 ** attempt, 640))
    }
  }
}

export const replaceFile = (
  temporary: string,
  target: string,
  move: (from: string, to: string) => Promise<void> = rename,
  pause?: (ms: number) => Promise<unknown>,
): Promise<void> => patiently(() => move(temporary, target), pause)

/** Nothing when there is no such file; any other failure is the caller's to report. */
export async function readIfPresent(file: string): Promise<Buffer | null> {
  try {
    return await patiently(() => readFile(file))
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code === 'ENOENT') return null
    throw error
  }
}

/** Deletes the unfinished copies of the file that a killed process left behind. */
export async function removeLeftovers(file: string): Promise<void> {
  const names = await readdir(dirname(file)).catch(() => [])
  const leftovers = names.filter((name) => name.startsWith(`${basename(file)}.`) && name.endsWith('.tmp'))
  await Promise.allSettled(leftovers.map((name) => rm(join(dirname(file), name))))
}
