import { createCipheriv, createDecipheriv, randomBytes } from 'node:crypto'
import { setImmediate } from 'node:timers/promises'

const NONCE_BYTES = 12
const TAG_BYTES = 16
/** Large data passes the cipher in pieces: other work gets its turn in between, and it takes a third of the time. */
const PIECE_BYTES = 1024 * 1024

/**
 * Encrypts data with AES-256-GCM and answers the parts of a file to write after `magic`, the text that names the file's
 * format and is authenticated too. The data must not change until the answer is there.
 */
export async function seal(data: Uint8Array, key: Uint8Array, magic: Uint8Array): Promise<Uint8Array[]> {
  const nonce = randomBytes(NONCE_BYTES)
  const cipher = createCipheriv('aes-256-gcm', key, nonce).setAAD(magic)
  const ciphertext: Uint8Array[] = []
  for (let start = 0; start < data.length; start += PIECE_BYTES) {
    if (start) await setImmediate()
    ciphertext.push(cipher.update(data.subarray(start, start + PIECE_BYTES)))
  }
  cipher.final()
  return [nonce, cipher.getAuthTag(), ...ciphertext]
}

/** Opens what stands after `magic` in a sealed file. Throws unless key, magic and every byte are the ones sealed. */
export async function unseal(sealed: Uint8Array, key: Uint8Array, magic: Uint8Array): Promise<Uint8Array> {
  const ciphertext = sealed.subarray(NONCE_BYTES + TAG_BYTES)
  const decipher = createDecipheriv('aes-256-gcm', key, sealed.subarray(0, NONCE_BYTES), { authTagLength: TAG_BYTES })
    .setAAD(magic)
    .setAuthTag(sealed.subarray(NONCE_BYTES, NONCE_BYTES + TAG_BYTES))
  const data = new Uint8Array(ciphertext.length)
  for (let start = 0; start < data.length; start += PIECE_BYTES) {
    if (start) await setImmediate()
    data.set(decipher.update(ciphertext.subarray(start, start + PIECE_BYTES)), start)
  }
  decipher.final()
  return data
}

const MAGIC = Buffer.from('KESTAV-OFFLINE-1\n')

/** Seals a database image: the parts of the store file. */
export async function encryptDatabase(image: Uint8Array, key: Uint8Array): Promise<Uint8Array[]> {
  return [MAGIC, ...(await seal(image, key, MAGIC))]
}

export async function decryptDatabase(file: Uint8Array, key: Uint8Array): Promise<Uint8Array> {
  if (!MAGIC.equals(file.subarray(0, MAGIC.length))) {
    throw new Error('ملف الأوفلاين غير صالح؛ لم تُحذف البيانات.')
  }
  try {
    return await unseal(file.subarray(MAGIC.length), key, MAGIC)
  } catch (error) {
    throw new Error('تعذّر فتح البيانات المحلية؛ لم تُحذف بياناتك.', { cause: error })
  }
}
