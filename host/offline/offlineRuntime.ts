import { randomBytes } from 'node:crypto'
import { access, rm } from 'node:fs/promises'
import { join } from 'node:path'
import { z } from 'zod'
import { atomicWrite, readIfPresent } from '../../platform/atomicWrite'
import type { Secrets } from '../../platform/types'
import type { KestavRequest, KestavResponse } from '../../shared/ipc'
import { emptyOfflineStatus, type OfflineStatus } from '../../shared/offline'
import { oneAtATime } from '../basics/oneAtATime'
import { OfflineDatabase } from '../store/offlineDatabase'
import { getServerUrl } from '../system/config'
import { desktop } from '../system/desktop'
import { userDataDirectory } from '../system/environment'
import { OfflineEngine } from './offlineEngine'

/** Names of the two files of one store: the sealed data and its protected key. */
type StoreSlot = { file: string; key: string }
const DEFAULT_SLOT: StoreSlot = { file: 'business.sqlite.enc', key: 'key.dpapi' }
/** A slot made by a restore; its two names share a UUID. */
const slotSchema = z.object({
  file: z.string().regex(/^slot-[0-9a-f-]{36}\.sqlite\.enc$/),
  key: z.string().regex(/^slot-[0-9a-f-]{36}\.dpapi$/),
})

/** Requests that began before a restore may still use the previous store; the longest takes a minute. */
const OLD_STORE_CLOSES_AFTER_MS = 65_000

type NetworkSender = (request: KestavRequest, expectedServer: string) => Promise<KestavResponse>
type Surroundings = { directory(): string; secrets(): Secrets; serverUrl(): Promise<string | null> }

/** The one owner of the offline store and of the engine for the configured server. */
export function createOfflineRuntime({ directory, secrets, serverUrl }: Surroundings) {
  let database: Promise<OfflineDatabase> | undefined
  let engine: OfflineEngine | undefined
  /** One engine is made at a time, and nobody gets it before the signed-out marker has been looked for. */
  let making: { server: string; store: OfflineDatabase; engine: Promise<OfflineEngine> } | undefined
  let issue: string | null = null
  /** For all that concerns the signed-out marker. */
  const inMarkerTurn = oneAtATime()

  const pathOf = (name: string) => join(directory(), name)
  const marker = () => pathOf('access.disabled')

  async function openDatabase(): Promise<OfflineDatabase> {
    if (!secrets().available()) throw new Error('حماية Windows غير متاحة؛ لم يُفعّل تخزين بيانات الأوفلاين.')
    const slot = await currentSlot()
    const store = await OfflineDatabase.open(pathOf(slot.file), await storeKey(slot))
    store.onLoss = recordOfflineIssue
    store.onSave = () => {
      issue = null
      engine?.forgetIssue()
    }
    return store
  }

  async function currentSlot(): Promise<StoreSlot> {
    const pointer = await readIfPresent(pathOf('current.json'))
    if (!pointer) return DEFAULT_SLOT
    const slot = slotSchema.safeParse(JSON.parse(pointer.toString()))
    if (!slot.success) throw new Error('مرجع بيانات الاستعادة غير صالح')
    return slot.data
  }

  async function storeKey(slot: StoreSlot): Promise<Buffer> {
    const keyText = await readKeyText(slot)
    const key = Buffer.from(keyText ?? (await makeKeyText(slot)), 'base64')
    if (key.length !== 32) throw new Error('مفتاح بيانات الأوفلاين غير صالح.')
    return key
  }

  async function readKeyText(slot: StoreSlot): Promise<string | null> {
    try {
      const sealed = await readIfPresent(pathOf(slot.key))
      return sealed && secrets().decrypt(sealed)
    } catch (error) {
      throw new Error('تعذّر فتح مفتاح الأوفلاين؛ بياناتك محفوظة وتحتاج إلى استعادة المفتاح.', { cause: error })
    }
  }

  async function makeKeyText(slot: StoreSlot): Promise<string> {
    if (await exists(pathOf(slot.file))) throw new Error('مفتاح الأوفلاين مفقود؛ لم تُحذف قاعدة البيانات.')
    const text = randomBytes(32).toString('base64')
    await atomicWrite(pathOf(slot.key), secrets().encrypt(text))
    return text
  }

  /** A store that could not be opened stays closed until the next start or restore. */
  function getOfflineStore(): Promise<OfflineDatabase> {
    database ??= openDatabase()
    return database
  }

  async function getOfflineEngine(send: NetworkSender): Promise<OfflineEngine> {
    const server = await serverUrl()
    if (!server) throw new Error('حدد خادم KESTAV أولاً.')
    const store = await getOfflineStore()
    if (engine?.serverUrl === server && engine.store === store) return engine
    if (making?.server !== server || making.store !== store) {
      const started = { server, store, engine: makeEngine(store, server, send) }
      making = started
      const finish = (made?: OfflineEngine) => {
        if (making !== started) return
        making = undefined
        engine = made ?? engine
      }
      started.engine.then(finish, () => finish())
    }
    return making.engine
  }

  async function makeEngine(store: OfflineDatabase, server: string, send: NetworkSender): Promise<OfflineEngine> {
    const made = new OfflineEngine(store, server, (request) => send(request, server))
    if (await inMarkerTurn(() => exists(marker()))) await made.deactivate()
    return made
  }

  function recordOfflineIssue(error: unknown): void {
    issue = error instanceof Error ? error.message : 'تعذّر فتح البيانات المحلية؛ لم تُحذف بياناتك.'
    engine?.recordIssue(error)
  }

  /** Every change is on disk. Never fails: what went wrong shows in the status. */
  async function flushOfflineWrites(): Promise<void> {
    try {
      await (await database)?.settled()
    } catch (error) {
      recordOfflineIssue(error)
    }
  }

  /** Turns to the store that a restore has made. The previous one's files stay. */
  async function activateOfflineSlot({ file, key }: StoreSlot): Promise<void> {
    const isPair = slotSchema.safeParse({ file, key }).success && key === file.replace('.sqlite.enc', '.dpapi')
    if (!isPair) throw new Error('مرجع بيانات الاستعادة غير صالح')
    const previous = database
    const warn = () => console.warn('[offline] retained previous slot could not be opened or closed')
    await previous?.then((store) => store.settled()).catch(warn)
    await atomicWrite(pathOf('current.json'), JSON.stringify({ file, key }))
    database = undefined
    engine = undefined
    making = undefined
    issue = null
    if (previous) {
      const close = () => previous.then((store) => store.close()).catch(warn)
      setTimeout(close, OLD_STORE_CLOSES_AFTER_MS).unref()
    }
  }

  /** The user signs out or turns to another server. Later on the marker is enough, or else the store's own note. */
  async function deactivateOffline(): Promise<void> {
    const known = engine
    const ended = known?.signOut()
    const [marked, noted] = await Promise.allSettled([inMarkerTurn(setMarker), ended])
    // An engine that was being made may have looked for the marker too early.
    const made = (await making?.engine.catch(() => undefined)) ?? engine
    if (made !== known) await made?.signOut().catch(recordOfflineIssue)
    if (marked.status === 'rejected' && (!known || noted.status === 'rejected')) throw marked.reason
  }

  /** A full disk takes no text any more, but still an empty file. */
  const setMarker = () => atomicWrite(marker(), 'signed out').catch(() => atomicWrite(marker(), ''))

  /** The server has confirmed a session. Does nothing when the user has signed out since. */
  function enableOfflineAccess(): Promise<void> {
    return inMarkerTurn(async () => {
      if (engine?.context()) await rm(marker(), { force: true })
    })
  }

  /** What the page is told when the store cannot be used. */
  function unavailableStatus(): OfflineStatus {
    return { ...emptyOfflineStatus, error: issue }
  }

  return {
    getOfflineStore,
    getOfflineEngine,
    recordOfflineIssue,
    flushOfflineWrites,
    activateOfflineSlot,
    deactivateOffline,
    enableOfflineAccess,
    unavailableStatus,
  }
}

async function exists(file: string): Promise<boolean> {
  try {
    await access(file)
    return true
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code === 'ENOENT') return false
    throw error
  }
}

export const {
  getOfflineStore,
  getOfflineEngine,
  recordOfflineIssue,
  flushOfflineWrites,
  activateOfflineSlot,
  deactivateOffline,
  enableOfflineAccess,
  unavailableStatus,
} = createOfflineRuntime({
  directory: () => join(userDataDirectory(), 'offline'),
  secrets: () => desktop().secrets,
  serverUrl: getServerUrl,
})
