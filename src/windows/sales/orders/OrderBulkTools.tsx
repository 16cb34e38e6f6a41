import { ChevronDown, FileText, Printer, ScanBarcode, Tags, UserRound } from 'lucide-react'
import { ActionMenu, type ActionMenuItem } from '../../../ui/dialogs/ActionMenu'
import { ReturnIcon, ShippingIcon } from '../../../ui/icon'
import { OrderScanSettingsStore } from '../orderScanSettings'
import type { OrderRights } from './orderActions'

type OrderBulkToolsProps = {
  /** How many orders are selected. */
  count: number
  rights: OrderRights
  online: boolean
  onPrint: () => void
  onAsk: (question: 'status' | 'agent' | 'shipping' | 'return') => void
  onHandover: (mode: 'agent_report' | 'handover') => void
}

/** The tools for the selected orders. */
export function OrderBulkTools({ count, rights, online, onPrint, onAsk, onHandover }: OrderBulkToolsProps) {
  const badge = count > 0 && <span className="k-count">{count}</span>
  const items: (ActionMenuItem & { offered: boolean })[] = [
    { id: 'status', label: 'تغيير الحالة', icon: Tags, offered: rights.manage, onSelect: () => onAsk('status') },
    { id: 'agent', label: 'تغيير المندوب', icon: UserRound, offered: rights.manage, onSelect: () => onAsk('agent') },
    {
      id: 'shipping',
      label: 'تغيير شركة النقل',
      icon: ShippingIcon,
      offered: rights.manage,
      onSelect: () => onAsk('shipping'),
    },
    {
      id: 'agent-report',
      label: 'كشف مندوب (يظهر في بوابته)',
      icon: FileText,
      offered: rights.manage,
      onSelect: () => onHandover('agent_report'),
    },
    {
      id: 'handover',
      label: 'كشف تسليم لشركة نقل',
      icon: FileText,
      offered: rights.manage,
      onSelect: () => onHandover('handover'),
    },
    { id: 'return', label: 'ترجيع', icon: ReturnIcon, offered: rights.return, onSelect: () => onAsk('return') },
  ]
  const offered = items.filter((item) => item.offered).map((item) => ({ ...item, disabled: !online }))
  return (
    <>
      <SelectByScan />
      {rights.manage && (
        <button type="button" className="k-btn" disabled={!online} onClick={() => onHandover('agent_report')}>
          <ShippingIcon className="i" />
          تسليم وإسناد
          {badge}
        </button>
      )}
      {rights.print && (
        <button type="button" className="k-btn" disabled={count === 0} onClick={onPrint}>
          <Printer className="i" />
          طباعة المحدد
          {badge}
        </button>
      )}
      {offered.length > 0 && (
        <ActionMenu
          label="إجراءات جماعية"
          items={offered}
          trigger={(trigger) => (
            <button type="button" className="k-btn" disabled={count === 0} {...trigger}>
              إجراءات
              <ChevronDown className="i s turns" />
            </button>
          )}
        />
      )}
    </>
  )
}

function SelectByScan() {
  const selects = OrderScanSettingsStore((s) => s.scanAction === 'select')
  const toggle = () => OrderScanSettingsStore.getState().update({ scanAction: selects ? 'shipping' : 'select' })
  return (
    <button
      type="button"
      className="k-btn"
      aria-pressed={selects}
      title="عند التفعيل: مسح باركود الطلب يحدده مباشرة في الجدول"
      onClick={toggle}
    >
      <ScanBarcode className="i" />
      مسح للتحديد
    </button>
  )
}
