import type { UseQueryResult } from '@tanstack/react-query'
import { FailureNote } from '../writes/FailureNote'

type ReadNoteProps = {
  read: UseQueryResult<unknown>
  /** What is read, where other things stand beside it. */
  missing?: string
}

/** In place of what is still being read, or couldn't be. */
export function ReadNote({ read: { data, error }, missing }: ReadNoteProps) {
  if (data) return null
  if (error) return <FailureNote error={error} missing={missing} />
  return (
    <p className="k-faint" role="status">
      جارٍ التحميل…
    </p>
  )
}
