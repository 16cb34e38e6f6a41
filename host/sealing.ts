import * as nodeCrypto from 'node:crypto'
import { Worker } from 'node:worker_threads'

/** Data under AES-256-GCM. The magic text that names the file's format is authenticated with it. */
export type Sealed = { nonce: Uint8Array; tag: Uint8Array; ciphertext: Uint8Array }
type Crypto = typeof nodeCrypto

// These two also run in a worker thread, which gets only their text: they may use nothing but their arguments.
function sealWith(crypto: Crypto, data: Uint8Array, key: Uint8Array, magic: Uint8Array): Sealed {
  const nonce = crypto.randomBytes(12)
  const cipher = crypto.createCipheriv('aes-256-gcm', key, nonce)
  cipher.setAAD(magic)
  const ciphertext = cipher.update(data)
  cipher.final()
  return { nonce, tag: cipher.getAuthTag(), ciphertext }
}
function unsealWith(crypto: Crypto, sealed: Sealed, key: Uint8Array, magic: Uint8Array): Uint8Array {
  const decipher = crypto.createDecipheriv('aes-256-gcm', key, sealed.nonce, { authTagLength: 16 })
  decipher.setAAD(magic)
  decipher.setAuthTag(sealed.tag)
  const data = decipher.update(sealed.ciphertext)
  decipher.final()
  return data
}

export const seal = (data: Uint8Array, key: Uint8Array, magic: Uint8Array) => sealWith(nodeCrypto, data, key, magic)
/** Throws unless key, magic and every byte are the ones that were sealed. */
export const unseal = (sealed: Sealed, key: Uint8Array, magic: Uint8Array) => unsealWith(nodeCrypto, sealed, key, magic)

const MAGIC = Buffer.from('KESTAV-OFFLINE-1\n')
const NONCE_END = MAGIC.length + 12
const TAG_END = NONCE_END + 16

/** Smaller images are sealed in less time than a thread needs to start. */
const THREAD_FROM_BYTES = 8 * 1024 * 1024

/**
 * Seals a database image: the file's bytes in parts, and the image again, since a large one moves to a worker thread
 * and back and the given array is empty afterwards.
 */
export async function encryptDatabase(
  image: Uint8Array,
  key: Uint8Array,
): Promise<{ file: Uint8Array[]; image: Uint8Array }> {
  const sealed =
    image.length < THREAD_FROM_BYTES
      ? { ...seal(image, key, MAGIC), image }
      : await inThread<Sealed & { image: Uint8Array }>(
          `const seal = ${sealWith}
          const sealed = seal(crypto, data.image, data.key, data.magic)
          parentPort.postMessage({ ...sealed, image: data.image }, [sealed.ciphertext.buffer, data.image.buffer])`,
          { image, key, magic: MAGIC },
          image,
        )
  return { file: [MAGIC, sealed.nonce, sealed.tag, sealed.ciphertext], image: sealed.image }
}

/** Opens a sealed store file. Like sealing, it takes a large array away from the caller. */
export async function decryptDatabase(file: Uint8Array, key: Uint8Array): Promise<Uint8Array> {
  if (!MAGIC.equals(file.subarray(0, MAGIC.length))) {
    throw new Error('ملف الأوفلاين غير صالح؛ لم تُحذف البيانات.')
  }
  const sealed: Sealed = {
    nonce: file.subarray(MAGIC.length, NONCE_END),
    tag: file.subarray(NONCE_END, TAG_END),
    ciphertext: file.subarray(TAG_END),
  }
  try {
    if (file.length < THREAD_FROM_BYTES) return unseal(sealed, key, MAGIC)
    return await inThread<Uint8Array>(
      `const unseal = ${unsealWith}
      const image = unseal(crypto, data.sealed, data.key, data.magic)
      parentPort.postMessage(image, [image.buffer])`,
      { sealed, key, magic: MAGIC },
      file,
    )
  } catch (error) {
    throw new Error('تعذّر فتح البيانات المحلية؛ لم تُحذف بياناتك.', { cause: error })
  }
}

/** Runs a piece of code in a thread of its own, which ends with its answer. `moved` goes there without a copy. */
function inThread<Answer>(code: string, data: unknown, moved: Uint8Array): Promise<Answer> {
  const thread = new Worker(
    `const crypto = require('node:crypto')
    const { parentPort, workerData: data } = require('node:worker_threads')
    ${code}`,
    { eval: true, workerData: data, transferList: [moved.buffer as ArrayBuffer] },
  )
  return new Promise((resolve, reject) => {
    thread.once('message', resolve)
    thread.once('error', reject)
    thread.once('exit', (status) => reject(new Error(`sealing thread ended with ${status}`)))
  })
}
