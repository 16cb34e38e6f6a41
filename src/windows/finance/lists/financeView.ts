import type { useListView } from '../../../ui/lists/useListView'
import type { FinanceForm, FinanceRights, FinanceSelection, FinanceTab } from '../financeRecords'

/** One set of filters serves all lists; the accounts ignore it. */
export const NO_FILTERS = { status: '', date_from: '', date_to: '', treasury_account_id: '', kind: '' }
export type ListFilters = typeof NO_FILTERS

type FinanceView = ReturnType<typeof useListView<FinanceTab, ListFilters>>

/** What the lists of the window share. */
export type FinanceListProps = {
  view: FinanceView
  /** The window is shown: lists are read only then. */
  active: boolean
  online: boolean
  can: FinanceRights
  /** The record that is open beside the list. */
  selection: FinanceSelection | null
  onShow: (record: FinanceSelection) => void
  onCreate: (form: FinanceForm) => void
}

/** As the server is asked. The search follows every key, and goes as typed. */
export const askedOf = ({ text, filters, page, pageSize }: FinanceView) => ({
  q: text,
  ...filters,
  page,
  page_size: pageSize,
})

export const activeIdOf = (selection: FinanceSelection | null, type: FinanceSelection['type']) =>
  selection?.type === type ? selection.id : null
