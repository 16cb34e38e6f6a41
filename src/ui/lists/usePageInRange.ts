import { useEffect } from 'react'
import { useStable } from '../useStable'

/** For replies that give no number of pages. */
export const pageCount = (total: number, pageSize: number): number => Math.max(1, Math.ceil(total / pageSize))

/**
 * Goes to the last page when the shown one lies beyond it, for instance after its only row has gone. `totalPages` is
 * that of the reply to the current request: undefined while an earlier reply is still on screen.
 */
export function usePageInRange(page: number, totalPages: number | undefined, onPage: (page: number) => void): void {
  const goTo = useStable(onPage)
  useEffect(() => {
    if (totalPages !== undefined && totalPages >= 1 && page > totalPages) goTo(totalPages)
  }, [page, totalPages, goTo])
}
