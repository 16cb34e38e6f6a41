import type { UseQueryResult } from '@tanstack/react-query'
import { FailedState } from '../../ui/FailedState'
import { failureMessage } from '../../ui/writes/failures'

/** Stands in a drawer while its record is not there. */
export function DrawerRead({ read, loading }: { read: UseQueryResult<unknown>; loading: string }) {
  const failure = read.error
  return failure ? (
    <FailedState message={failureMessage(failure)} onRetry={() => void read.refetch()} />
  ) : (
    <p className="k-faint py-4" role="status">
      {loading}
    </p>
  )
}

/** Says that a part of a form is on its way. */
export const PartLoading = ({ read, children }: { read: Pick<UseQueryResult, 'isLoading'>; children: string }) =>
  read.isLoading && (
    <p className="k-faint" role="status">
      {children}
    </p>
  )

export const DrawerSection = ({
  title,
  help,
  children,
}: {
  title: string
  help?: React.ReactNode
  children: React.ReactNode
}) => (
  <section className="k-section">
    <h3 className="flex items-center gap-2">
      {title}
      {help}
    </h3>
    {children}
  </section>
)
