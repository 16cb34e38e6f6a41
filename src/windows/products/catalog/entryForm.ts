import type { CatalogEntry, CatalogEntryFields, CatalogStatus } from '../../../api/kestav/catalog'

/** What is known of a model before it is an entry. */
export type CatalogEntryPrefill = Partial<
  Pick<CatalogEntry, 'canonical_name' | 'brand' | 'model_number' | 'barcodes' | 'verification_status'>
>

/** An entry as text fields hold it. */
export type EntryForm = Record<
  | 'canonical_name'
  | 'brand'
  | 'model_number'
  | 'regional_version'
  | 'category'
  | 'description'
  | 'barcodes'
  | 'attributes',
  string
> & { verification_status: CatalogStatus }

/** One line for each specification. */
const attributesToText = (attributes: Record<string, string>): string =>
  Object.entries(attributes)
    .map(([name, value]) => `${name}: ${value}`)
    .join('\n')

/** Lines that lack a name or a value say nothing. */
export function textToAttributes(text: string): Record<string, string> {
  const pairs = text.split(/\r?\n/).map((line) => {
    const colon = line.indexOf(':')
    return colon > 0 ? [line.slice(0, colon).trim(), line.slice(colon + 1).trim()] : ['', '']
  })
  return Object.fromEntries(pairs.filter(([name, value]) => name && value))
}

export const entryToForm = (entry: Partial<CatalogEntry>): EntryForm => ({
  canonical_name: entry.canonical_name ?? '',
  brand: entry.brand ?? '',
  model_number: entry.model_number ?? '',
  regional_version: entry.regional_version ?? '',
  category: entry.category ?? '',
  description: entry.description ?? '',
  barcodes: entry.barcodes?.join(', ') ?? '',
  attributes: attributesToText(entry.attributes ?? {}),
  verification_status: entry.verification_status ?? 'needs_review',
})

export const formToEntry = (form: EntryForm): CatalogEntryFields => ({
  ...form,
  barcodes: form.barcodes.split(/[\s,،]+/).filter(Boolean),
  attributes: textToAttributes(form.attributes),
})

export const isSameEntry = (one: EntryForm, other: EntryForm): boolean =>
  (Object.keys(one) as (keyof EntryForm)[]).every((field) => one[field] === other[field])

/** A form and what it was filled with last. */
type FilledForm = { filled: EntryForm; form: EntryForm }

/** Fills it anew, but for the fields that the user has changed since the last time. */
export function refill({ filled, form }: FilledForm, next: EntryForm): FilledForm {
  const touched = Object.entries(form).filter(([field, value]) => value !== filled[field as keyof EntryForm])
  return { filled: next, form: { ...next, ...Object.fromEntries(touched) } }
}
