import { failureMessage } from '../../../ui/failures'

/** In a list's place until it has been read: that it is on its way, or why it could not be read. */
export const ReadState = ({ error, isLoading = false }: { error: Error | null; isLoading?: boolean }) =>
  isLoading ? (
    <div className="k-bar my-3" role="status" aria-label="جارٍ التحميل" />
  ) : (
    error && (
      <p role="alert" className="k-bad py-1.5">
        {failureMessage(error)}
      </p>
    )
  )
