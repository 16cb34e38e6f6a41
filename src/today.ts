/** Today by this computer's clock, as YYYY-MM-DD. */
export function todayLocalDate(): string {
  const now = new Date()
  return [now.getFullYear(), now.getMonth() + 1, now.getDate()].map((part) => String(part).padStart(2, '0')).join('-')
}
