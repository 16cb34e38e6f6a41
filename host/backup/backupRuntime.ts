import { randomBytes, randomUUID } from 'node:crypto'
import { readFile, rm, stat } from 'node:fs/promises'
import { join } from 'node:path'
import { atomicWrite, atomicWriteParts } from '../../platform/atomicWrite'
import { baghdadToday } from '../../shared/baghdadTime'
import { sessionEnvelopeSchema } from '../../shared/session'
import { SESSION_PATH } from '../offline/offlineContext'
import { OfflineEngine } from '../offline/offlineEngine'
import { activateOfflineSlot, getOfflineEngine, getOfflineStore } from '../offline/offlineRuntime'
import { leftBehindByRestore, ownerOf } from '../offline/pendingWork'
import { sendKestavNetworkRequest } from '../server/kestavHttp'
import { OfflineDatabase } from '../store/offlineDatabase'
import { getServerUrl } from '../system/config'
import { desktop } from '../system/desktop'
import { userDataDirectory } from '../system/environment'
import { BACKUP_FILE_LIMIT, openBackup, sealBackup } from './backupCrypto'
import { exportScoped, importScoped, type PortableProfile, parseProfile } from './portableStore'

const FILTER = { name: 'KESTAV encrypted backup', extensions: ['kestavbackup'] }

/** One backup or restore at a time. */
let isBusy = false

async function alone<T>(work: (server: string) => Promise<T>): Promise<T> {
  if (isBusy) throw new Error('توجد عملية نسخ أو استعادة جارية')
  isBusy = true
  try {
    const server = await getServerUrl()
    if (!server) throw new Error('حدد خادم KESTAV أولاً')
    return await work(server)
  } finally {
    isBusy = false
  }
}

export const exportBackup = (password: string): Promise<{ saved: boolean }> =>
  alone(async (server) => {
    const engine = await getOfflineEngine(sendKestavNetworkRequest)
    const { id: scope, session } = engine.backupContext()
    const path = await desktop().dialogs.save({
      title: 'حفظ نسخة KESTAV المشفّرة',
      defaultName: `KESTAV-${baghdadToday()}.kestavbackup`,
      filter: FILTER,
    })
    if (!path) return { saved: false }
    const profile = await exportScoped(engine.store, { server, scope, permissions: session.permissions })
    const backup = await sealBackup(Buffer.from(JSON.stringify(profile)), password)
    await atomicWriteParts(path, backup).catch(
      unusable('تعذر حفظ النسخة في هذا المكان. اختر مجلداً آخر فيه مساحة كافية.'),
    )
    return { saved: true }
  })

export const restoreBackup = (password: string): Promise<{ restored: boolean }> =>
  alone(async (server) => {
    const { dialogs, secrets } = desktop()
    if (!secrets.available()) throw new Error('حماية Windows غير متاحة')
    const path = await dialogs.open({ title: 'استعادة نسخة KESTAV', filter: FILTER })
    if (!path) return { restored: false }
    const unreadable = unusable('تعذر قراءة ملف النسخة من هذا المكان.')
    if ((await stat(path).catch(unreadable)).size > BACKUP_FILE_LIMIT) throw new Error('حجم النسخة غير مدعوم')
    const profile = readProfile(await openBackup(await readFile(path).catch(unreadable), password))

    const answer = await dialogs.message({
      kind: 'warning',
      message: 'استعادة النسخة المشفّرة؟',
      detail:
        'يلزم اتصال للتحقق من الحساب والفرع والصلاحيات. تبقى ملفات الجهاز الحالية محفوظة. تُجمّد حصص المخزون المستعادة حتى تُراجع المزامنة ثم تُعاد الكميات غير المستخدمة للسيرفر.',
      buttons: ['إلغاء', 'استعادة النسخة'],
      defaultId: 0,
      cancelId: 0,
    })
    if (answer !== 1) return { restored: false }
    await restoreIntoNewSlot(profile, server)
    return { restored: true }
  })

/** The system words its own failures in English. */
const unusable = (message: string) => (cause: unknown) => {
  throw new Error(message, { cause })
}

function readProfile(data: Uint8Array): PortableProfile {
  try {
    return parseProfile(JSON.parse(Buffer.from(data).toString('utf8')))
  } catch {
    throw new Error('ملف النسخة أو كلمة الحماية غير صالحين')
  }
}

/** Builds a store beside the one in use and switches to it at the very end; a failure leaves no trace. */
async function restoreIntoNewSlot(profile: PortableProfile, server: string): Promise<void> {
  const directory = join(userDataDirectory(), 'offline')
  const id = randomUUID()
  const slot = { file: `slot-${id}.sqlite.enc`, key: `slot-${id}.dpapi` }
  const key = randomBytes(32)
  let store: OfflineDatabase | null = null
  try {
    store = await OfflineDatabase.open(join(directory, slot.file), key)
    await fillStore(store, profile, server)
    await atomicWrite(join(directory, slot.key), desktop().secrets.encrypt(key.toString('base64')))
    const filled = store
    store = null
    await filled.close()
    await activateOfflineSlot(slot)
  } catch (error) {
    await store?.close().catch(() => console.warn('[backup] candidate cleanup could not close the database'))
    for (const [name, warning] of [
      [slot.file, '[backup] candidate cleanup failed'],
      [slot.key, '[backup] candidate key cleanup failed'],
    ] as const) {
      await rm(join(directory, name), { force: true }).catch((problem) => console.warn(warning, problem.code))
    }
    throw error
  } finally {
    key.fill(0)
  }
}

async function fillStore(store: OfflineDatabase, profile: PortableProfile, server: string): Promise<void> {
  const send = (request: Parameters<typeof sendKestavNetworkRequest>[0]) => sendKestavNetworkRequest(request, server)
  const reply = await send({ method: 'GET', path: SESSION_PATH })
  if (!reply.ok) throw new Error('سجّل الدخول واتصل بالسيرفر قبل الاستعادة')
  const engine = new OfflineEngine(store, server, send)
  const session = sessionEnvelopeSchema.safeParse(reply.data)
  if (session.success) await engine.remember(session.data)
  const context = engine.backupContext()

  // A store that cannot be opened has nothing that a restore could leave behind.
  const current = await getOfflineStore().catch(() => null)
  const leftBehind = current ? leftBehindByRestore(current, context.id, profile.device) : []
  if (current && leftBehind.length) {
    const isOwn = leftBehind.includes(context.id)
    throw new Error(
      isOwn
        ? 'أكمل العمليات المحلية وأعد حصص الجهاز غير المستخدمة قبل الاستعادة؛ لم تتغيّر بياناتك'
        : `على هذا الجهاز عمليات أو حصص غير مكتملة تخص ${ownerOf(current, leftBehind[0])}. يلزم الدخول بهذا الحساب ومزامنتها قبل الاستعادة؛ لم تتغيّر بياناتك`,
    )
  }
  await importScoped(store, profile, { server, scope: context.id, permissions: context.session.permissions })
}
