import { CircleAlert } from 'lucide-react'
import type { ReactNode } from 'react'
import { joinClasses } from '../classes'
import { Sentence } from '../Sentence'
import { failureMessage } from './failures'

type FailureNoteProps = {
  /** Whatever was thrown; without a failure there is no note. */
  error: unknown
  /** What couldn't be read, where the message stands beside things that could. */
  missing?: string
  className?: string
  /** A button that leads on, such as another try. */
  children?: ReactNode
}

/** Why something failed, in its place: a read without which the rest still works, or the last attempt to save. */
export const FailureNote = ({ error, missing, className, children }: FailureNoteProps) =>
  error ? (
    <div
      className={joinClasses('k-note', Boolean(children) && 'items-center', className)}
      data-tone="danger"
      role="alert"
    >
      <CircleAlert className="i" />
      <span className="k-grow">
        <Sentence text={missing ? `تعذّر تحميل ${missing}. ${failureMessage(error)}` : failureMessage(error)} />
      </span>
      {children}
    </div>
  ) : null
