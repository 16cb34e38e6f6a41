/** A gap stands for the pages left out between two numbers. */
type PageListEntry = number | 'gap'

/** The page buttons: all up to seven pages, else the ends and the neighbours of the current one. */
export function pageList(page: number, totalPages: number): PageListEntry[] {
  if (totalPages <= 7) return Array.from({ length: totalPages }, (_, index) => index + 1)
  const pages = new Set([1, totalPages, page - 1, page, page + 1])
  if (page <= 3) for (const near of [2, 3, 4]) pages.add(near)
  if (page >= totalPages - 2) for (const near of [3, 2, 1]) pages.add(totalPages - near)
  const shown = [...pages].filter((number) => number >= 1 && number <= totalPages).sort((a, b) => a - b)
  return shown.flatMap((number, index) =>
    index > 0 && number - (shown[index - 1] ?? 0) > 1 ? ['gap', number] : number,
  )
}
