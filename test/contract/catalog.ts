/*
 * Checks the page's catalog client against the test server: settings, entries and their
 * publication, turning an entry into a product, file import and images. The save helper makes the
 * entry from which most members start. Saving the same fields twice is a conflict, so each member
 * needs a catalog without the entries of the others.
 */
import { expect } from 'vitest'
import { quantityOf } from '../../dev/server/company/products'
import { spreadsheet } from '../../dev/server/output/spreadsheet'
import { type CatalogEntryFields, catalog } from '../../src/api/kestav/catalog'
import type { Contract } from './world'

/**
 * Starts unverified, which the listing check relies on: publishing is refused until the status is
 * raised.
 */
const fields: CatalogEntryFields = {
  canonical_name: 'طابعة ليزرية',
  brand: 'سنا',
  model_number: 'LP-200',
  regional_version: '',
  category: 'طابعات',
  description: '',
  barcodes: ['4006381333931'],
  attributes: { السرعة: '30 صفحة' },
  verification_status: 'needs_review',
}
const picture = { name: 'a.png', type: 'image/png' as const, data: new Uint8Array(4) }
/**
 * Passing null as the id creates an entry. Inside the contract, a bare save() means this helper
 * and not the member of that name, which can't be reached without its object.
 */
const save = async (more: Partial<CatalogEntryFields> = {}) =>
  (await catalog.save(null, { ...fields, ...more })).entry.id
const csv = (text: string) => ({ name: 'list.csv', type: 'text/csv' as const, data: new TextEncoder().encode(text) })

export const catalogContract: Contract<typeof catalog> = {
  settings: async () => expect(await catalog.settings()).toMatchObject({ catalog_layer: true }),

  async saveSettings({ signIn }) {
    expect(await catalog.saveSettings({ catalog_layer: false })).toMatchObject({ catalog_layer: false })
    // With the catalog layer off, the search at the point of sale reads as off too.
    expect(await catalog.settings()).toMatchObject({ catalog_layer: false, pos_catalog_search: false })
    await signIn('hussein.m')
    await expect(catalog.saveSettings({ catalog_layer: true })).rejects.toMatchObject({ kind: 'forbidden' })
  },

  async list() {
    const id = await save()
    expect((await catalog.list('')).rows[0]?.id).toBe(id)
    expect(await catalog.list('LP-200')).toMatchObject({ total: 1, rows: [{ id }] })
  },

  async get() {
    const id = await save()
    expect((await catalog.get(id)).entry).toMatchObject({ ...fields, listing: null })
    await expect(catalog.get(999)).rejects.toMatchObject({ kind: 'not_found' })
  },

  async save() {
    const id = await save()
    // With an id the entry is overwritten; the same fields without one would be a second entry,
    // which is refused below.
    await catalog.save(id, { ...fields, brand: 'أطلس' })
    expect((await catalog.get(id)).entry.brand).toBe('أطلس')
    await expect(save()).rejects.toMatchObject({ kind: 'conflict' })
  },

  async listing() {
    const id = await save()
    // Kept as a function so that the identical request can run twice: refused while the entry
    // needs review, accepted once it is verified.
    const publish = () => catalog.listing(id, { publish: true, policy: 'request' })
    await expect(publish()).rejects.toMatchObject({ kind: 'conflict' })
    await catalog.save(id, { ...fields, verification_status: 'verified' })
    expect((await publish()).entry).toMatchObject({
      verification_status: 'published',
      listing: { is_published: true },
    })
  },

  async activate({ company }) {
    const id = await save()
    const { product_id } = await catalog.activate(id, 90_000, true)
    const product = company.products.get(product_id)
    // Activation creates a product with the given price but no stock in any branch.
    expect([product.sale_price, quantityOf(product, null)]).toEqual([90_000, 0])
    expect((await catalog.get(id)).entry.listing?.inventory_product_id).toBe(product_id)
    await expect(catalog.activate(id, 90_000, true)).rejects.toMatchObject({ kind: 'conflict' })
  },

  async lookup({ company }) {
    const { barcode, id } = company.products.get(40)
    // The barcode of a product in stock finds that product even though no catalog entry carries
    // it.
    expect(await catalog.lookup(barcode)).toMatchObject({ catalog: [], inventory: { id }, candidates: [] })
    expect((await catalog.lookup('ZX-900')).candidates).toHaveLength(1)
  },

  async importFile({ company }) {
    const known = company.products.get(40)
    // One row for each outcome: a new model, the same model again, a row without a name, a barcode
    // that product 40 already has, and a name with neither model nor barcode. The separator is a
    // semicolon, and the quoted name contains one that must not split the cell.
    const text = `الاسم;الموديل;الباركود;السعر;اللون\nشاشة;SC-1;;5000;أسود\nشاشة;SC-1;;;\n;X;;;\n"كيبل; طويل";;${known.barcode};;\nبلا رقم;;;;`
    const { batch } = await catalog.importFile(csv(text))
    expect(batch.rows.map((row) => row.status)).toEqual(['new', 'duplicate', 'invalid', 'linked', 'needs_review'])
    // Known headings are mapped to field names, while the unknown colour column is kept under its
    // own heading.
    expect(batch.rows[0]?.data).toMatchObject({ name: 'شاشة', model_number: 'SC-1', اللون: 'أسود' })
    expect(batch.rows[3]).toMatchObject({ data: { name: 'كيبل; طويل' }, match_product_id: known.id })
    const workbook = spreadsheet([
      ['الاسم', 'الموديل'],
      ['شاشة', 'SC-1'],
    ])
    const type = 'application/vnd.openxmlformats-officedocument.spreadsheetml.sheet'
    const data = new Uint8Array(workbook.body as Uint8Array)
    // The heading row isn't counted, so one row remains. The extension in capitals must be
    // accepted as well.
    expect((await catalog.importFile({ name: 'a.XLSX', type, data })).batch.rows).toHaveLength(1)
    // Nine zero bytes aren't a workbook, whatever the name and type say.
    const broken = catalog.importFile({ name: 'a.xlsx', type, data: new Uint8Array(9) })
    await expect(broken).rejects.toMatchObject({ kind: 'validation' })
  },

  async applyImport() {
    // This list is separated by commas, unlike the one above. Its second row has no model, so
    // applying with false creates 1 and skips 1.
    const { batch } = await catalog.importFile(csv('الاسم,الموديل\nشاشة,SC-1\nبلا رقم,\n'))
    expect((await catalog.applyImport(batch.id, false)).result).toMatchObject({ created: 1, skipped: 1 })
    expect((await catalog.list('SC-1')).rows[0]?.verification_status).toBe('needs_review')
    // A batch can be applied once only, even when the second call passes the other flag.
    await expect(catalog.applyImport(batch.id, true)).rejects.toMatchObject({ kind: 'conflict' })
  },

  async uploadImage({ server }) {
    const { entry } = await catalog.uploadImage(await save(), picture)
    expect(entry.media).toMatchObject([{ rights: 'own_photo', verified: false }])
    // The address in the reply is relative to the server, and the request carries a signed-in
    // cookie because it bypasses the client.
    const image = await fetch(server.url + entry.media[0]?.url, { headers: { cookie: server.signIn() } })
    expect(image.headers.get('content-type')).toBe('image/png')
  },

  async mediaAction() {
    const { entry } = await catalog.uploadImage(await save(), picture)
    const act = (action: 'verify' | 'unverify' | 'remove') =>
      catalog.mediaAction(entry.id, entry.media[0]?.id ?? 0, action)
    expect((await act('verify')).entry.media[0]?.verified).toBe(true)
    // A verified image can't be removed; the mark has to be taken off first, which is why the
    // steps come in this order.
    await expect(act('remove')).rejects.toMatchObject({ kind: 'conflict' })
    await act('unverify')
    expect((await act('remove')).entry.media).toEqual([])
  },

  requests: async () => expect((await catalog.requests()).rows.length).toBeGreaterThan(0),
}
