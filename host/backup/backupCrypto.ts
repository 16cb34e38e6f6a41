/*
 * Seals a backup under a password and opens it again. The file is a fixed marker, a random salt
 * and the parts that `seal` returns. scrypt makes the key from password and salt, so its cost
 * values must stay the same for older backups to open. Password and size are checked before that
 * slow step.
 */
import { randomBytes, scrypt } from 'node:crypto'
import { promisify } from 'node:util'
import { z } from 'zod'
import { seal, unseal } from '../store/sealing'

const BACKUP_MAGIC = Buffer.from('KESTAV-BACKUP-1\n')
/**
 * The marker takes 16 bytes, so the offsets are 32, 44 and 60. A file shorter than 60 bytes is
 * refused outright.
 */
const SALT_END = BACKUP_MAGIC.length + 16
const NONCE_END = SALT_END + 12
const TAG_END = NONCE_END + 16

const BACKUP_LIMIT = 256 * 1024 * 1024
/** The largest file that can be a backup. */
export const BACKUP_FILE_LIMIT = BACKUP_LIMIT + 64

export const passwordSchema = z.string().min(12).max(256)
const isPassword = (password: string) => passwordSchema.safeParse(password).success

/** The key exists only while the work runs. */
async function withKey<T>(password: string, salt: Uint8Array, work: (key: Uint8Array) => T): Promise<T> {
  const derive = promisify<string, Uint8Array, number, object, Buffer>(scrypt)
  const key = await derive(password, salt, 32, { N: 16_384, r: 8, p: 1 })
  try {
    // The `await` matters: without it, `finally` would wipe the key while an asynchronous `work`
    // still needs it.
    return await work(key)
  } finally {
    key.fill(0)
  }
}

export async function sealBackup(data: Uint8Array, password: string): Promise<Uint8Array[]> {
  if (!isPassword(password)) throw new Error('كلمة حماية النسخة يجب أن تكون بين 12 و256 حرفاً')
  if (data.length > BACKUP_LIMIT) throw new Error('حجم النسخة أكبر من الحد المسموح')
  const salt = randomBytes(16)
  return [BACKUP_MAGIC, salt, ...(await withKey(password, salt, (key) => seal(data, key, BACKUP_MAGIC)))]
}

export async function openBackup(file: Uint8Array, password: string): Promise<Uint8Array> {
  const isBackup = file.length >= TAG_END && file.length <= BACKUP_FILE_LIMIT
  if (!isPassword(password) || !isBackup || !BACKUP_MAGIC.equals(file.subarray(0, BACKUP_MAGIC.length))) {
    throw new Error('ملف النسخة أو كلمة الحماية غير صالحين')
  }
  try {
    return await withKey(password, file.subarray(BACKUP_MAGIC.length, SALT_END), (key) =>
      unseal(file.subarray(SALT_END), key, BACKUP_MAGIC),
    )
  } catch {
    throw new Error('كلمة الحماية غير صحيحة أو النسخة تالفة؛ لم تُستبدل بياناتك')
  }
}
