import { failureMessage } from '../../../ui/failures'

/** Why a list could not be read, in its place. */
export const ReadFailure = ({ error }: { error: Error | null }) =>
  error && (
    <p role="alert" className="k-bad py-1.5">
      {failureMessage(error)}
    </p>
  )
