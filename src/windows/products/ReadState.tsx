import type { UseQueryResult } from '@tanstack/react-query'
import { FailureNote } from '../../ui/writes/FailureNote'

type ReadStateProps = {
  read: UseQueryResult<unknown>
  /** What it is, where no title says so. */
  missing?: string
}

/** In a list's place until it has been read: that it is on its way, or why it could not be read. */
export function ReadState({ read, missing }: ReadStateProps) {
  const failure = read.error
  return failure ? (
    <FailureNote error={failure} missing={missing} className="my-1.5 flex-none" />
  ) : (
    read.isLoading && <div className="k-bar my-3" role="status" aria-label="جارٍ التحميل" />
  )
}
