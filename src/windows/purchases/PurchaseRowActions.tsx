import { Ban, PanelRightOpen, Pencil, Printer } from 'lucide-react'
import { type PurchaseRow, purchases } from '../../api/kestav/purchases'
import { toast } from '../../state/toasts'
import { MoreMenu } from '../../ui/dialogs/MoreMenu'
import { failureMessage } from '../../ui/writes/failures'

type PurchaseRowActionsProps = {
  purchase: PurchaseRow
  online: boolean
  onOpen: (id: number) => void
  onCancel: (purchase: PurchaseRow) => void
}

export function PurchaseRowActions({ purchase, online, onOpen, onCancel }: PurchaseRowActionsProps) {
  const label = `إجراءات ${purchase.invoice_no}`
  const isCancelled = purchase.tab === 'cancelled'
  const inHost = (action: (id: number) => Promise<unknown>) => () =>
    void action(purchase.id).catch((error: unknown) => toast.error(failureMessage(error)))
  return (
    <MoreMenu
      label={label}
      items={[
        { id: 'details', label: 'عرض التفاصيل', icon: PanelRightOpen, onSelect: () => onOpen(purchase.id) },
        {
          id: 'edit',
          label: 'تعديل في KESTAV',
          icon: Pencil,
          disabled: isCancelled,
          onSelect: inHost(purchases.openEditor),
        },
        { id: 'print', label: 'طباعة', icon: Printer, onSelect: inHost(purchases.print) },
        ...(isCancelled
          ? []
          : [
              {
                id: 'cancel',
                label: 'إلغاء',
                icon: Ban,
                danger: true,
                disabled: !online,
                onSelect: () => onCancel(purchase),
              },
            ]),
      ]}
    />
  )
}
