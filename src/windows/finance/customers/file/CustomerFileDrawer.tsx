import { SquarePen } from 'lucide-react'
import type { CustomerRecord } from '../../../../api/kestav/customers'
import { ConnectionStore } from '../../../../state/connection'
import { usePermission } from '../../../../state/session'
import { DetailRow } from '../../../../ui/DetailRow'
import { DetailsDrawer } from '../../../../ui/dialogs/DetailsDrawer'
import { IconButton } from '../../../../ui/IconButton'
import { useRead } from '../../../../ui/lists/useRead'
import { Sentence } from '../../../../ui/Sentence'
import { DrawerRead } from '../../DrawerRead'
import { Figures } from '../Figures'
import { PlanBuilderLoader } from '../plans/PlanBuilderLoader'
import type { PlanTarget } from '../plans/planSource'
import { ScheduleEditorLoader } from '../plans/ScheduleEditorLoader'
import { customerQuery } from '../queries'
import { CustomerHistory } from './CustomerHistory'
import { CustomerStatementDialog } from './CustomerStatementDialog'

/** Lies over the file, and leads back to it. */
export type FileDialog =
  { kind: 'divide'; target: PlanTarget } | { kind: 'plan'; id: number } | { kind: 'statement'; historical: boolean }

type DialogProps = { dialog: FileDialog | null; onDialog: (dialog: FileDialog | null) => void }

type CustomerFileDrawerProps = DialogProps & {
  /** None closes the file. */
  customerId: number | null
  onClose: () => void
  onEdit: (customer: CustomerRecord) => void
}

/** What a customer owes, and everything that can be done about it. */
export function CustomerFileDrawer({ customerId, onClose, onEdit, ...dialogs }: CustomerFileDrawerProps) {
  const read = useRead({ ...customerQuery(customerId ?? 0), enabled: customerId !== null })
  const customer = customerId === null ? undefined : read.data
  return (
    <DetailsDrawer
      open={customerId !== null}
      title={customer?.name ?? 'ملف العميل'}
      subtitle={customer?.phone}
      onClose={onClose}
      actions={
        customer && (
          // A form made from an outdated record could never be saved.
          <IconButton label="تعديل ملف العميل" size="small" disabled={read.isFetching} onClick={() => onEdit(customer)}>
            <SquarePen className="i s" />
          </IconButton>
        )
      }
    >
      {customer ? (
        <CustomerFile key={customer.id} customer={customer} {...dialogs} />
      ) : (
        <DrawerRead read={read} loading="جارٍ تحميل ملف العميل…" />
      )}
    </DetailsDrawer>
  )
}

function CustomerFile({ customer, dialog, onDialog }: DialogProps & { customer: CustomerRecord }) {
  const online = ConnectionStore((s) => s.status === 'online')
  const rights = [usePermission('finance.settings'), usePermission('finance.view'), usePermission('manage_customers')]
  const close = () => onDialog(null)
  const openPlan = (id: number) => onDialog({ kind: 'plan', id })
  const { id, name, debt, overdue, city, address, phone2, notes } = customer
  return (
    <>
      <Figures
        exact
        figures={[
          { label: 'الدين الحالي', amount: debt },
          { label: 'الأقساط المتأخرة', amount: overdue, warning: overdue > 0 },
        ]}
      />
      <div className="flex flex-wrap gap-2 py-3">
        <button
          type="button"
          className="k-btn sm"
          disabled={!online}
          onClick={() => onDialog({ kind: 'statement', historical: false })}
        >
          حركات التحصيل والتسويات
        </button>
        {rights.every(Boolean) && (
          <button
            type="button"
            className="k-btn sm"
            disabled={!online}
            onClick={() => onDialog({ kind: 'divide', target: { kind: 'debt' } })}
          >
            تسجيل دين افتتاحي
          </button>
        )}
        <button
          type="button"
          className="k-btn sm"
          disabled={!online}
          onClick={() => onDialog({ kind: 'statement', historical: true })}
        >
          كشف الحساب التاريخي
        </button>
      </div>
      <DetailRow label="المحافظة" value={city || '—'} />
      <DetailRow label="العنوان" value={address || '—'} />
      <DetailRow label="هاتف إضافي" value={<span className="k-ltr">{phone2 || '—'}</span>} />
      <DetailRow
        label="ملاحظات"
        value={
          <span className="whitespace-pre-line">
            <Sentence text={notes || '—'} />
          </span>
        }
      />
      <CustomerHistory
        customer={customer}
        onDivide={(invoiceId) => onDialog({ kind: 'divide', target: { kind: 'invoice', id: invoiceId } })}
        onPlan={openPlan}
      />
      {dialog?.kind === 'divide' && (
        <PlanBuilderLoader
          customerId={id}
          target={dialog.target}
          onClose={close}
          onSaved={(plan) => openPlan(plan.id)}
        />
      )}
      {dialog?.kind === 'plan' && (
        <ScheduleEditorLoader key={dialog.id} customerId={id} planId={dialog.id} onClose={close} />
      )}
      {dialog?.kind === 'statement' && (
        <CustomerStatementDialog
          customerId={id}
          customerName={name}
          historical={dialog.historical}
          onClose={close}
          onPlan={openPlan}
        />
      )}
    </>
  )
}
