import { randomUUID } from 'node:crypto'
import type { KestavResponse } from '../../../shared/ipc'
import type { SnapshotStatus } from '../../../shared/offline'
import {
  SNAPSHOT_PAGE_SIZE,
  type SnapshotDataset,
  type SnapshotManifest,
  type SnapshotRecord,
  snapshotManifestSchema,
  snapshotPageSchema,
  snapshotRowsSchema,
} from '../../../shared/snapshot'
import { checked } from '../../basics/checked'
import { sha256 } from '../../basics/digest'
import type { OfflineDatabase } from '../../store/offlineDatabase'
import { type ContextProvider, isHttpFailure, type OfflineContext, type Sender } from '../offlineContext'

type Generation = { id: string; manifest: string | null; error: string | null; stale: number }
type ActiveGeneration = { scope: string; id: string; stale: boolean; manifest: SnapshotManifest }
type Dataset = SnapshotManifest['datasets'][number]
type Reply = { response: KestavResponse; isQuick: boolean }
/** Records as the server wrote them, from position `cursor` on, and their ids. */
type Page = { cursor: number; ids: number[]; text: string }

/** Pages stored in one go. */
const PAGES_A_WRITE = 25
/** How many pages may be on their way at once while replies are quick. On a slow line they would only run late. */
const MOST_TOGETHER = 8
const QUICK_REPLY_MS = 1000

/**
 * The company's lists for reading without the server. A download fills a "staging" generation page by page, may be
 * interrupted and resumed, and takes the place of the active generation in one write.
 */
export class OfflineSnapshot {
  private running: Promise<void> | null = null
  private lastManifest: { text: string; manifest: SnapshotManifest } | undefined
  private parsed: { generation: string; rows: Map<SnapshotDataset, SnapshotRecord[]> } | undefined

  constructor(
    private readonly store: OfflineDatabase,
    private readonly context: ContextProvider,
    /** Ends offline access when the server has ended the session. */
    private readonly sender: Sender,
  ) {}

  active(): ActiveGeneration | null {
    const context = this.context()
    const row = context && this.generation(context.id, 'active')
    if (!context || !row?.manifest) {
      this.parsed = undefined
      return null
    }
    return { scope: context.id, id: row.id, stale: row.stale === 1, manifest: this.readManifest(row.manifest) }
  }

  /** The active generation's records in their order; shared by all callers, so nobody may change them. */
  rows(dataset: SnapshotDataset): readonly SnapshotRecord[] {
    const active = this.active()
    if (!active) return []
    if (this.parsed?.generation !== active.id) this.parsed = { generation: active.id, rows: new Map() }
    let rows = this.parsed.rows.get(dataset)
    if (!rows) {
      rows = this.recordsOf(active.scope, active.id, dataset)
      this.parsed.rows.set(dataset, rows)
    }
    return rows
  }

  has(dataset: SnapshotDataset): boolean {
    return this.active()?.manifest.datasets.some(({ name }) => name === dataset) ?? false
  }

  status(): SnapshotStatus {
    const active = this.active()
    const context = this.context()
    const staging = context && this.generation(context.id, 'staging')
    const manifest = staging?.manifest ? this.readManifest(staging.manifest) : active?.manifest
    const total = manifest ? sumOf(manifest.datasets) : 0
    return {
      capturedAt: active?.manifest.captured_at ?? null,
      downloaded: staging ? this.countStored(context.id, staging) : total,
      total,
      downloading: this.running !== null,
      resumable: !!staging,
      stale: active?.stale ?? false,
      datasets: active?.manifest.datasets.map(({ name, total }) => ({ name, total })) ?? [],
      error: staging?.error ?? null,
    }
  }

  /** Downloads a new generation and makes it the active one. A call during a download gets that one's outcome. */
  download(): Promise<void> {
    this.running ??= this.perform().finally(() => {
      this.running = null
    })
    return this.running
  }

  /** Forgets an unfinished download. */
  async reset(): Promise<void> {
    if (this.running) throw new Error('انتظر اكتمال تنزيل البيانات الجاري.')
    const context = this.context()
    if (!context) throw new Error('سجّل الدخول قبل بدء تنزيل جديد.')
    await this.store.write(() => {
      this.assertScope(context.id)
      const staging = this.generation(context.id, 'staging')
      if (staging) this.drop(context.id, staging.id)
    })
  }

  private async perform(): Promise<void> {
    await this.store.settled()
    const context = this.context()
    if (!context) throw new Error('سجّل الدخول أونلاين قبل تنزيل البيانات.')
    const scope = context.id
    const generation = await this.begin(scope)
    try {
      const manifest = await this.prepare(scope, generation)
      for (const dataset of manifest.datasets) await this.fetchDataset(scope, manifest, dataset)
      await this.publish(scope, manifest)
    } catch (error) {
      const message = (error instanceof Error && error.message) || 'تعذّر التنزيل'
      // This write also brings the pages received so far to the disk. Should it fail, the first error says more.
      await this.store
        .write(() =>
          this.store.run('UPDATE snapshots SET error = ? WHERE scope = ? AND id = ?', [message, scope, generation.id]),
        )
        .catch(() => {})
      throw error
    }
  }

  /** The generation to go on with, or a new one. */
  private async begin(scope: string): Promise<Generation> {
    const staging = this.generation(scope, 'staging')
    const isExpired = staging?.manifest && this.readManifest(staging.manifest).expires_at <= Date.now()
    if (staging && !isExpired) return staging
    const id = randomUUID()
    await this.store.write(() => {
      this.assertScope(scope)
      if (staging) this.drop(scope, staging.id)
      this.store.run("INSERT INTO snapshots (scope, id, state) VALUES (?, ?, 'staging')", [scope, id])
    })
    return { id, manifest: null, error: null, stale: 0 }
  }

  /** Asks the server for the generation's contents: the same ones as before when a download is resumed. */
  private async prepare(scope: string, { id, manifest: earlier }: Generation): Promise<SnapshotManifest> {
    const response = await this.sender({
      method: 'POST',
      path: '/api/v1/desktop/snapshots',
      body: { id, device_id: this.store.metadata('device') ?? null },
      timeoutMs: 60_000,
    })
    this.assertScope(scope)
    if (!response.ok) {
      if (isHttpFailure(response, 410)) await this.store.write(() => this.drop(scope, id))
      throw new Error('تعذّر تجهيز النسخة من السيرفر؛ البيانات السابقة محفوظة. أعد التنزيل عند عودة الاتصال.')
    }
    const manifest = checked(snapshotManifestSchema, response.data)
    this.assertScope(scope, manifest)
    if (manifest.id !== id) throw new Error('معرّف نسخة التنزيل غير مطابق.')
    const text = JSON.stringify(manifest)
    if (earlier && earlier !== text) throw new Error('تغيّرت صفحات نسخة التنزيل؛ لم تُستبدل بياناتك.')
    await this.store.write(() => {
      this.assertScope(scope)
      this.store.run('UPDATE snapshots SET manifest = ?, error = NULL WHERE scope = ? AND id = ?', [text, scope, id])
    })
    return manifest
  }

  private async fetchDataset(scope: string, manifest: SnapshotManifest, dataset: Dataset): Promise<void> {
    const ids = new Set(this.recordsOf(scope, manifest.id, dataset.name).map(({ id }) => id))
    const received: Page[] = []
    try {
      for await (const page of this.pages(scope, manifest, dataset)) {
        received.push(page)
        for (const id of page.ids) ids.add(id)
        if (received.length === PAGES_A_WRITE) await this.storePages(scope, manifest, dataset.name, received.splice(0))
      }
    } finally {
      // What came before a failure need not come again.
      if (received.length) await this.storePages(scope, manifest, dataset.name, received)
    }
    if (ids.size !== dataset.total) throw new Error(INCOMPLETE)
  }

  /** The pages that are not stored yet, in order. */
  private async *pages(scope: string, manifest: SnapshotManifest, dataset: Dataset): AsyncGenerator<Page> {
    let cursor = this.storedOf(scope, manifest.id, dataset.name)
    let asked = cursor
    const request = async (): Promise<Reply> => {
      this.assertScope(scope, manifest)
      const started = performance.now()
      const response = await this.sender({
        method: 'GET',
        path: `/api/v1/desktop/snapshots/${manifest.id}/${dataset.name}`,
        query: { cursor: asked },
        timeoutMs: 30_000,
      })
      return { response, isQuick: performance.now() - started < QUICK_REPLY_MS }
    }
    const coming: Promise<Reply>[] = []
    let together = 1
    while (cursor < dataset.total) {
      for (; coming.length < together && asked < dataset.total; asked += SNAPSHOT_PAGE_SIZE) {
        const reply = request()
        // After a failure nobody waits for the others.
        reply.catch(() => {})
        coming.push(reply)
      }
      const { response, isQuick } = await (coming.shift() as Promise<Reply>)
      together = isQuick ? Math.min(together + 1, MOST_TOGETHER) : 1
      this.assertScope(scope, manifest)
      yield readPage(response, manifest.id, dataset, cursor)
      cursor += SNAPSHOT_PAGE_SIZE
    }
  }

  private storePages(
    scope: string,
    manifest: SnapshotManifest,
    dataset: SnapshotDataset,
    pages: Page[],
  ): Promise<void> {
    const store = () => {
      this.assertStaging(scope, manifest)
      for (const { cursor, ids, text } of pages) {
        // A failed disk write takes earlier pages back.
        if (this.storedOf(scope, manifest.id, dataset) !== cursor) throw new Error(INTERRUPTED)
        this.store.run(
          'INSERT INTO snapshot_records (scope, generation, dataset, position, record_id, body) VALUES (?, ?, ?, ?, ?, ?)',
          [scope, manifest.id, dataset, cursor + ids.length - 1, ids.at(-1) as number, text],
        )
      }
    }
    return this.store.writeExpendable(store, { waits: false })
  }

  private async publish(scope: string, manifest: SnapshotManifest): Promise<void> {
    const { id, datasets } = manifest
    await this.store.write(() => {
      this.assertStaging(scope, manifest)
      if (datasets.some(({ name, total }) => this.storedOf(scope, id, name) !== total)) throw new Error(INTERRUPTED)
      this.store.run('DELETE FROM snapshot_records WHERE scope = ? AND generation <> ?', [scope, id])
      this.store.run('DELETE FROM snapshots WHERE scope = ? AND id <> ?', [scope, id])
      this.store.run("UPDATE snapshots SET state = 'active', error = NULL WHERE scope = ? AND id = ?", [scope, id])
      this.store.run('DELETE FROM responses WHERE scope = ?', [scope])
      this.store.compact()
    })
  }

  private assertScope(scope: string, manifest?: SnapshotManifest): void {
    const context = this.context()
    if (context?.id !== scope) throw new Error('تغيّر المستخدم أو الفرع؛ توقف تنزيل النسخة.')
    if (manifest && !isMadeFor(manifest, context)) throw new Error(UNFIT)
  }

  /** A change of the user's rights removes the generation; what still arrives of it must not be kept. */
  private assertStaging(scope: string, manifest: SnapshotManifest): void {
    this.assertScope(scope, manifest)
    if (this.generation(scope, 'staging')?.id !== manifest.id) throw new Error(UNFIT)
  }

  private generation(scope: string, state: 'staging' | 'active'): Generation | undefined {
    return this.store.one<Generation>(
      'SELECT id, manifest, error, stale FROM snapshots WHERE scope = ? AND state = ?',
      [scope, state],
    )
  }

  private drop(scope: string, id: string): void {
    this.store.run('DELETE FROM snapshot_records WHERE scope = ? AND generation = ?', [scope, id])
    this.store.run('DELETE FROM snapshots WHERE scope = ? AND id = ?', [scope, id])
  }

  /**
   * A row holds a whole page, under the position and id of its last record: that takes a tenth of the time and half the
   * room of a row for each record. Rows of older stores hold one record.
   */
  private recordsOf(scope: string, generation: string, dataset: SnapshotDataset): SnapshotRecord[] {
    return this.store
      .all<{ body: string }>(
        'SELECT body FROM snapshot_records WHERE scope = ? AND generation = ? AND dataset = ? ORDER BY position',
        [scope, generation, dataset],
      )
      .flatMap(({ body }) => JSON.parse(body))
  }

  /** Records are stored without gaps, so the last position tells their number. */
  private storedOf(scope: string, generation: string, dataset: SnapshotDataset): number {
    const last = this.store.one<{ position: number | null }>(
      'SELECT max(position) AS position FROM snapshot_records WHERE scope = ? AND generation = ? AND dataset = ?',
      [scope, generation, dataset],
    )
    return (last?.position ?? -1) + 1
  }

  private countStored(scope: string, { id, manifest }: Generation): number {
    const datasets = manifest ? this.readManifest(manifest).datasets : []
    return datasets.reduce((sum, { name }) => sum + this.storedOf(scope, id, name), 0)
  }

  /** Asked for every two seconds: the last text is not read again. */
  private readManifest(text: string): SnapshotManifest {
    if (this.lastManifest?.text !== text) {
      this.lastManifest = { text, manifest: checked(snapshotManifestSchema, JSON.parse(text)) }
    }
    return this.lastManifest.manifest
  }
}

const UNFIT = 'نسخة التنزيل لا تطابق المستخدم والفرع والصلاحيات الحالية.'
const INCOMPLETE = 'مجموعة التنزيل ناقصة أو تحتوي معرّفات مكررة.'
const INTERRUPTED = 'انقطع تنزيل البيانات؛ تقدّمك محفوظ ويمكن استئنافه.'

/** The page that was asked for, and nothing else. */
function readPage(response: KestavResponse, id: string, { name, total }: Dataset, cursor: number): Page {
  if (!response.ok) throw new Error(INTERRUPTED)
  const page = checked(snapshotPageSchema, response.data)
  const next = Math.min(cursor + SNAPSHOT_PAGE_SIZE, total)
  const isAsked = page.id === id && page.dataset === name && page.cursor === cursor && page.next_cursor === next
  if (!isAsked || page.digest !== sha256(page.rows_json)) {
    throw new Error('فشل التحقق من صفحة التنزيل؛ بقيت النسخة القديمة محفوظة.')
  }
  const records = checked(snapshotRowsSchema, JSON.parse(page.rows_json))
  if (records.length !== next - cursor) throw new Error('صفحة التنزيل ناقصة؛ لم تُنشر النسخة الجديدة.')
  return { cursor, text: page.rows_json, ids: records.map((record) => record.id) }
}

function isMadeFor(manifest: SnapshotManifest, { session }: OfflineContext): boolean {
  return (
    manifest.tenant_slug === session.tenant.slug &&
    manifest.user_id === session.user.id &&
    manifest.branch_id === (session.branch?.id ?? null) &&
    manifest.branch_scope === (session.branch_scope ?? 'branch') &&
    manifest.permissions.toSorted().join() === session.permissions.toSorted().join()
  )
}

const sumOf = (datasets: Dataset[]): number => datasets.reduce((sum, { total }) => sum + total, 0)
