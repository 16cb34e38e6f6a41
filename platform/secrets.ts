import { createCipheriv, createDecipheriv, randomBytes, randomUUID } from 'node:crypto'
import { mkdir, readFile, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import type { Secrets } from './types'
import { withinTime } from './withinTime'

/** The system's store for passwords. Both fail where there is none. */
export type KeyStore = {
  read(name: string): Promise<string | null>
  write(name: string, text: string): Promise<void>
}

const SERVICE = 'kestav-desktop'
/** Its native part loads while the browser starts. */
const entry = async (name: string) => new (await import('@napi-rs/keyring')).AsyncEntry(SERVICE, name)
const systemKeyStore: KeyStore = {
  read: async (name) => (await entry(name)).getPassword(),
  write: async (name, text) => (await entry(name)).setPassword(text),
}

/** The user may first have to unlock the store. */
const UNLOCK_MS = 60_000
const NONCE = 12
const TAG = 16

/**
 * One master key protects all secrets of the folder. `master-key.json` says where it is kept: under a name in the
 * system's key store or, on a Linux without one, in that file itself. The place is chosen once; a second key in another
 * place would make everything encrypted before unreadable.
 */
export async function openSecrets(folder: string, store = systemKeyStore, system = process.platform): Promise<Secrets> {
  const file = join(folder, 'master-key.json')
  let key: Buffer | undefined
  let problem: unknown
  try {
    key = (await readKey(file, store)) ?? (await makeKey(file, store, system))
  } catch (error) {
    problem = error
    console.warn('[secrets] the key store is not available:', error instanceof Error ? error.message : error)
  }
  const masterKey = () => {
    if (key) return key
    throw new Error('the key store is not available', { cause: problem })
  }
  return {
    available: () => key !== undefined,
    encrypt(text) {
      const nonce = randomBytes(NONCE)
      const cipher = createCipheriv('aes-256-gcm', masterKey(), nonce)
      const data = Buffer.concat([cipher.update(text, 'utf8'), cipher.final()])
      return Buffer.concat([nonce, cipher.getAuthTag(), data])
    },
    decrypt(data) {
      const decipher = createDecipheriv('aes-256-gcm', masterKey(), data.subarray(0, NONCE), { authTagLength: TAG })
      decipher.setAuthTag(data.subarray(NONCE, NONCE + TAG))
      return Buffer.concat([decipher.update(data.subarray(NONCE + TAG)), decipher.final()]).toString('utf8')
    },
  }
}

async function readKey(file: string, store: KeyStore): Promise<Buffer | undefined> {
  let text: string
  try {
    text = await readFile(file, 'utf8')
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code === 'ENOENT') return undefined
    throw error
  }
  const { name, key } = JSON.parse(text) as { name?: string; key?: string }
  const kept = name === undefined ? key : await withinTime(UNLOCK_MS, store.read(name))
  if (!kept) throw new Error('the master key is missing')
  return Buffer.from(kept, 'base64')
}

async function makeKey(file: string, store: KeyStore, system: NodeJS.Platform): Promise<Buffer> {
  const key = randomBytes(32)
  const name = randomUUID()
  await mkdir(join(file, '..'), { recursive: true })
  const remember = (place: { name: string } | { key: string }) =>
    writeFile(file, JSON.stringify(place), { flag: 'wx', mode: 0o600, flush: true })
  try {
    await withinTime(UNLOCK_MS, store.write(name, key.toString('base64')))
    if ((await store.read(name)) !== key.toString('base64')) throw new Error('the key store forgets')
  } catch (error) {
    if (system === 'win32') throw error
    console.warn('[secrets] no key store on this system; the master key is kept in', file)
    await remember({ key: key.toString('base64') })
    return key
  }
  await remember({ name })
  return key
}
