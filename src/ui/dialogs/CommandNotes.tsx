import { FailureNote } from '../writes/FailureNote'
import type { FormWrite } from './FormDialog'

/** For a form with a frame of its own: why the last attempt failed, and how to go on. */
export const CommandNotes = ({ write: { error, says } }: { write: FormWrite }) => (
  <>
    <FailureNote error={error} />
    {says && (
      <p className="k-note" data-tone="warning" role="status">
        {says}
      </p>
    )}
  </>
)
