import { CircleAlert } from 'lucide-react'
import { type ReactNode, useState } from 'react'
import { BusyButton } from '../BusyButton'
import { joinClasses } from '../classes'
import { anotherTryAfter } from '../lists/readAgain'
import { Sentence } from '../Sentence'
import { failureMessage } from './failures'

type FailureNoteProps = {
  /** Whatever was thrown; without a failure there is no note. */
  error: unknown
  /** What couldn't be read, where the message stands beside things that could. */
  missing?: string
  className?: string
  /** What leads on. The failure of a read has another try here, unless something else is given. */
  children?: ReactNode
}

/** Why something failed, in its place: a read without which the rest still works, or the last attempt to save. */
export function FailureNote({ error, missing, className, children }: FailureNoteProps) {
  if (!error) return null
  const readAgain = anotherTryAfter(error)
  const wayOn = children ?? (readAgain && <TryAgain readAgain={readAgain} />)
  return (
    <div className={joinClasses('k-note', Boolean(wayOn) && 'items-center', className)} data-tone="danger" role="alert">
      <CircleAlert className="i" />
      <span className="k-grow">
        <Sentence text={missing ? `تعذّر تحميل ${missing}. ${failureMessage(error)}` : failureMessage(error)} />
      </span>
      {wayOn}
    </div>
  )
}

function TryAgain({ readAgain }: { readAgain: () => Promise<unknown> }) {
  const [isReading, setReading] = useState(false)
  function read() {
    setReading(true)
    void readAgain().finally(() => setReading(false))
  }
  return (
    <BusyButton className="k-btn sm" busy={isReading} busyLabel="إعادة المحاولة" onClick={read}>
      إعادة المحاولة
    </BusyButton>
  )
}
