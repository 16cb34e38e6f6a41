import { Ban, Barcode, CreditCard, PanelRightOpen, Pencil, Printer, Tags, UserRound } from 'lucide-react'
import type { OrderRow } from '../../../api/kestav/orders'
import type { ActionMenuItem } from '../../../ui/dialogs/ActionMenu'
import { MoreMenu } from '../../../ui/dialogs/MoreMenu'
import { ReturnIcon, ShippingIcon } from '../../../ui/icon'
import type { OnOrderAction, OrderAction, OrderRights } from './orderActions'
import { canReturnOrder } from './orderStatus'

type OrderRowActionsProps = {
  order: OrderRow
  rights: OrderRights
  online: boolean
  /** A status, a return or an assignment is on its way. */
  writing: boolean
  onAction: OnOrderAction
}

export function OrderRowActions({ order, rights, online, writing, onAction }: OrderRowActionsProps) {
  const label = `إجراءات الطلب ${order.id}`
  const locked = order.is_stock_locked
  type Item = Omit<ActionMenuItem, 'onSelect'> & { id: OrderAction; offered: boolean }
  const items: Item[] = [
    { id: 'details', label: 'عرض التفاصيل', icon: PanelRightOpen, offered: true },
    { id: 'pay', label: 'تسديد', icon: CreditCard, offered: rights.pay && order.can_pay, disabled: !online },
    { id: 'edit', label: 'تعديل سريع', icon: Pencil, offered: rights.manage, disabled: !online || locked },
    { id: 'status', label: 'تغيير الحالة', icon: Tags, offered: rights.manage, disabled: !online },
    { id: 'agent', label: 'تعيين مندوب', icon: UserRound, offered: rights.manage, disabled: !online },
    { id: 'shipping', label: 'تغيير شركة النقل', icon: ShippingIcon, offered: rights.manage, disabled: !online },
    {
      id: 'receipt',
      label: 'رقم وصل شركة النقل',
      icon: Barcode,
      offered: rights.manage,
      disabled: !online || locked,
    },
    { id: 'print', label: 'طباعة', icon: Printer, offered: rights.print },
    {
      id: 'return',
      label: 'إرجاع الطلب',
      icon: ReturnIcon,
      offered: rights.return && canReturnOrder(order),
      disabled: !online || writing,
    },
    {
      id: 'cancel',
      label: 'إلغاء الطلب',
      icon: Ban,
      danger: true,
      offered: rights.cancel && order.can_cancel,
      disabled: !online,
    },
  ]
  return (
    <MoreMenu
      label={label}
      items={items
        .filter(({ offered }) => offered)
        .map((item) => ({ ...item, onSelect: () => onAction(item.id, order.id) }))}
    />
  )
}
