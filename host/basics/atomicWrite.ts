import { randomUUID } from 'node:crypto'
import { mkdir, open, readFile, rename, rm } from 'node:fs/promises'
import { dirname } from 'node:path'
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
}

const BLOCKED = ['EPERM', 'EBUSY', 'EACCES']

/** Virus scanners and indexers hold a file for moments; the rename waits for them, 2.2 seconds at most. */
export async function replaceFile(
  temporary: string,
  target: string,
  move: (from: string, to: string) => Promise<void> = rename,
  pause: (ms: number) => Promise<unknown> = wait,
): Promise<void> {
  for (let attempt = 0; ; attempt++) {
    try {
      return await move(temporary, target)
    } catch (error) {
      if (attempt === 6 || !BLOCKED.includes((error as NodeJS.ErrnoException).code ?? '')) throw error
      await pause(Math.min(40 * 2 ** attempt, 640))
    }
  }
}

/** Nothing when there is no such file; any other failure is the caller's to report. */
export async function readIfPresent(file: string): Promise<Buffer | null> {
  try {
    return await readFile(file)
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code === 'ENOENT') return null
    throw error
  }
}
