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
