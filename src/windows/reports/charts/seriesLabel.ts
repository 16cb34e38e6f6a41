const MONTHS = [
  'يناير',
  'فبراير',
  'مارس',
  'أبريل',
  'مايو',
  'يونيو',
  'يوليو',
  'أغسطس',
  'سبتمبر',
  'أكتوبر',
  'نوفمبر',
  'ديسمبر',
]

/** The key of a day or month in words: "5 مارس", "مارس 2026". A year or any other key stays as it is. */
export function seriesLabel(key: string): string {
  const [, year, month, day] = /^(\d{4})-(\d{2})(?:-(\d{2}))?$/.exec(key) ?? []
  if (!year) return key
  const name = MONTHS[Number(month) - 1] ?? ''
  return day ? `${Number(day)} ${name}` : `${name} ${year}`
}

/** The labels of a series in time. Over more than a year its days carry their year, or two of them would read alike. */
export function seriesLabels(keys: readonly string[]): string[] {
  const [first = '', last = ''] = [keys[0], keys.at(-1)]
  const repeats = last >= `${Number(first.slice(0, 4)) + 1}${first.slice(4)}`
  return keys.map((key) =>
    repeats && /^\d{4}-\d{2}-\d{2}$/.test(key) ? `${seriesLabel(key)} ${key.slice(0, 4)}` : seriesLabel(key),
  )
}
