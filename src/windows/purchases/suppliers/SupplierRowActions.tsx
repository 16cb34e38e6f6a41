import { PanelRightOpen, Pencil, Plus, Printer } from 'lucide-react'
import type { Supplier } from '../../../api/kestav/suppliers'
import { MoreMenu } from '../../../ui/dialogs/MoreMenu'
import { printStatement } from './SupplierDetailsPanel'

type SupplierRowActionsProps = {
  supplier: Supplier
  online: boolean
  canPurchase: boolean
  onOpen: (id: number) => void
  onEdit: (supplier: Supplier) => void
  onPurchase: (supplier: Supplier) => void
}

export function SupplierRowActions(props: SupplierRowActionsProps) {
  const { supplier, online, canPurchase, onOpen, onEdit, onPurchase } = props
  const label = `إجراءات ${supplier.name}`
  return (
    <MoreMenu
      label={label}
      items={[
        { id: 'details', label: 'عرض التفاصيل', icon: PanelRightOpen, onSelect: () => onOpen(supplier.id) },
        { id: 'edit', label: 'تعديل المورد', icon: Pencil, disabled: !online, onSelect: () => onEdit(supplier) },
        {
          id: 'purchase',
          label: 'إضافة فاتورة شراء',
          icon: Plus,
          disabled: !online || !canPurchase,
          onSelect: () => onPurchase(supplier),
        },
        {
          id: 'statement',
          label: 'طباعة كشف الحساب',
          icon: Printer,
          disabled: !online,
          onSelect: () => printStatement(supplier.id),
        },
      ]}
    />
  )
}
