import type { FinanceMeta } from '../../../api/kestav/finance'
import type { FinanceValues, FinanceWriting } from './financeForm'

/** What the parts of a form share. */
export type FormPart = {
  form: FinanceWriting
  values: FinanceValues
  meta: FinanceMeta
  partyType: string
  onEdit: (edit: FinanceValues) => void
}
