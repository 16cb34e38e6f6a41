import { randomUUID } from 'node:crypto'
import { atomicWriteParts, readIfPresent, removeLeftovers } from '../../platform/atomicWrite'
import { MemoryDatabase, type Row, type SqlValue } from './memoryDatabase'
import { SCHEMA } from './offlineSchema'
import { decryptDatabase, encryptDatabase } from './sealing'

/** A change that memory already shows and the disk does not. */
type Change = {
  action: () => unknown
  value?: unknown
  /** Answered already: when a failed disk write takes it back, the server still has it. */
  isExpendable: boolean
  resolve(value: unknown): void
  reject(error: unknown): void
}

/** While a disk write takes no longer than this, expendable changes wait for it too. */
const QUICK_SAVE_MS = 50
/** Expendable changes reach the disk at the latest after this, or three times the last disk write's duration. */
const LONGEST_DELAY_MS = 2_000

/**
 * The offline store: an SQL database in memory, whose sealed image replaces the store file after every change.
 *
 * A change runs in memory at once; the disk takes all changes made since its last image together. When that fails,
 * memory returns to the image that the disk still holds, the first change fails and the others run again, except copies
 * of what the server holds.
 */
export class OfflineDatabase {
  /** What the store file holds. */
  private saved: Uint8Array | null
  /** An earlier image, whose memory the next one may take. */
  private spare: Uint8Array | null = null
  private db: MemoryDatabase
  /** Changes that `saved` lacks, oldest first. */
  private changes: Change[] = []
  private saving = false
  private delayed: NodeJS.Timeout | undefined
  private saveDuration = 0
  private savedVersion: unknown
  private mustCompact = false

  /** Hears of expendable changes that a failed disk write has undone. */
  onLoss: (error: unknown) => void = () => {}
  /** The disk has taken a change. */
  onSave: () => void = () => {}

  private constructor(
    private readonly openImage: (image: Uint8Array | null) => MemoryDatabase,
    private readonly file: string,
    private readonly key: Uint8Array,
    image: Uint8Array | null,
  ) {
    this.saved = image
    this.db = this.load()
    this.savedVersion = this.version()
  }

  /** A missing file gives an empty store. Any other file that cannot be opened fails and stays as it is. */
  static async open(file: string, key: Uint8Array): Promise<OfflineDatabase> {
    const [openImage, sealed] = await Promise.all([MemoryDatabase.engine(), readIfPresent(file)])
    await removeLeftovers(file)
    const store = new OfflineDatabase(openImage, file, key, sealed && (await decryptDatabase(sealed, key)))
    try {
      if (store.metadata('device') === undefined) {
        const device = randomUUID()
        await store.write(() => store.run("INSERT INTO metadata VALUES ('device', ?)", [device]))
      }
    } catch (error) {
      store.db.close()
      throw error
    }
    return store
  }

  /** The first row. */
  one<T = Row>(sql: string, params: SqlValue[] = []): T | undefined {
    return this.all<T>(sql, params)[0]
  }

  all<T = Row>(sql: string, params: SqlValue[] = []): T[] {
    return this.db.all(sql, params) as T[]
  }

  /** One of the store's own notes, such as the device's id. */
  metadata(key: string): string | undefined {
    return this.one<{ value: string }>('SELECT value FROM metadata WHERE key = ?', [key])?.value
  }

  /** Only inside the action of a write. */
  run(sql: string, params: SqlValue[] = []): void {
    this.db.run(sql, params)
  }

  /**
   * Runs the action in a transaction and answers its value once the change is on disk.
   * The action may run again after a failed disk write: it works on the store alone and draws no ids or times.
   */
  write<T>(action: () => T): Promise<T> {
    return this.change(action, false)
  }

  /**
   * For copies of what the server holds: answers before the disk has the change, unless the disk is quick and
   * `waits` allows it.
   */
  writeExpendable<T>(action: () => T, { waits = true } = {}): Promise<T> {
    return this.change(action, !waits || this.saveDuration > QUICK_SAVE_MS)
  }

  /** Gives the space of deleted rows back with the next disk write. */
  compact(): void {
    this.mustCompact = true
  }

  /** Every change made so far is on disk or has failed. */
  async settled(): Promise<void> {
    if (this.changes.length) await this.write(() => {}).catch(() => {})
  }

  async close(): Promise<void> {
    // More may have come while the disk was busy.
    while (this.changes.length) await this.settled()
    clearTimeout(this.delayed)
    this.db.close()
  }

  /** Memory as the disk has it. */
  private load(): MemoryDatabase {
    const db = this.openImage(this.saved)
    db.script(SCHEMA)
    return db
  }

  private change<T>(action: () => T, isExpendable: boolean): Promise<T> {
    return new Promise((resolve, reject) => {
      this.apply({ action, isExpendable, resolve: resolve as Change['resolve'], reject })
    })
  }

  private apply(change: Change): void {
    try {
      change.value = this.transaction(change.action)
    } catch (error) {
      change.reject(error)
      return
    }
    if (change.isExpendable) {
      change.resolve(change.value)
      change.reject = this.onLoss
      // It never runs again, and may hold a lot of data.
      change.action = () => {}
    }
    this.changes.push(change)
    this.scheduleSave()
  }

  private transaction<T>(action: () => T): T {
    this.db.run('BEGIN IMMEDIATE')
    try {
      const value = action()
      this.db.run('COMMIT')
      return value
    } catch (error) {
      this.db.run('ROLLBACK')
      throw error
    }
  }

  private scheduleSave(): void {
    if (this.saving || !this.changes.length) return
    if (this.changes.every((change) => change.isExpendable)) {
      const delay = Math.max(LONGEST_DELAY_MS, 3 * this.saveDuration)
      this.delayed ??= setTimeout(() => this.startSave(), delay).unref()
    } else {
      this.startSave()
    }
  }

  private startSave(): void {
    clearTimeout(this.delayed)
    this.delayed = undefined
    this.saving = true
    // Changes made in the same turn come along.
    setImmediate(async () => {
      const count = this.changes.length
      try {
        await this.save()
        for (const change of this.changes.splice(0, count)) change.resolve(change.value)
      } catch (error) {
        this.undo(count, new Error('تعذّر حفظ بيانات الأوفلاين؛ راجع التخزين المحلي.', { cause: error }))
      }
      this.saving = false
      this.scheduleSave()
    })
  }

  private async save(): Promise<void> {
    const version = this.version()
    if (version === this.savedVersion) return
    const started = performance.now()
    if (this.mustCompact) {
      this.mustCompact = false
      // Rewriting the whole database pays only when much of it is empty.
      const free = this.one<{ share: number }>(
        'SELECT 1.0 * freelist_count / page_count AS share FROM pragma_freelist_count, pragma_page_count',
      )
      if (free && free.share > 0.1) this.db.run('VACUUM')
    }
    const image = this.db.image(this.spare)
    await atomicWriteParts(this.file, await encryptDatabase(image, this.key))
    this.spare = this.saved
    this.saved = image
    this.savedVersion = version
    this.saveDuration = performance.now() - started
    this.onSave()
  }

  /** Grows with every changed row. */
  private version(): unknown {
    return this.one('SELECT total_changes() AS changes')?.changes
  }

  /** After a failed disk write: `count` changes were in the image that did not get there. */
  private undo(count: number, error: Error): void {
    this.db.close()
    this.db = this.load()
    this.savedVersion = this.version()
    const changes = this.changes
    this.changes = []
    const first = changes.slice(0, count).find((change) => !change.isExpendable)
    for (const change of changes) {
      if (change === first || change.isExpendable) change.reject(error)
      else this.apply(change)
    }
  }
}
