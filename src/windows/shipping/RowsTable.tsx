import type { UseQueryResult } from '@tanstack/react-query'
import type { ComponentProps } from 'react'
import type { RowId } from '../../ui/fields/selection'
import { DataTable } from '../../ui/lists/DataTable'
import { failureMessage } from '../../ui/writes/failures'

type RowsTableProps<Row extends { id: RowId }> = Omit<
  ComponentProps<typeof DataTable<Row>>,
  'loading' | 'fetching' | 'outdated' | 'error' | 'onRetry'
> & { list: UseQueryResult<unknown> }

/** A table of everything that one reply holds. */
export const RowsTable = <Row extends { id: RowId }>({ list, ...table }: RowsTableProps<Row>) => (
  <DataTable
    {...table}
    loading={list.isPending && !list.error}
    fetching={list.isFetching}
    outdated={list.isPlaceholderData}
    error={list.error && failureMessage(list.error)}
    onRetry={() => void list.refetch()}
  />
)
