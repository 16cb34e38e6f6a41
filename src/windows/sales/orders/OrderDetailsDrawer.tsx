import { Clock, CreditCard, ExternalLink, Pencil, Printer } from 'lucide-react'
import { useState } from 'react'
import { type OrderRow, orders } from '../../../api/kestav/orders'
import { useTimeFormat } from '../../../state/timeFormat'
import { toast } from '../../../state/toasts'
import { DetailsDrawer } from '../../../ui/dialogs/DetailsDrawer'
import { FeatureExplainer } from '../../../ui/FeatureExplainer'
import { formatMoney } from '../../../ui/formatMoney'
import { formatShortDateTime } from '../../../ui/formatShortDateTime'
import { IconButton } from '../../../ui/IconButton'
import { TabStrip } from '../../../ui/TabStrip'
import { failureMessage } from '../../../ui/writes/failures'
import { OrderDetailsSection } from './OrderDetailsSection'
import { OrderHistoryTimeline } from './OrderHistoryTimeline'
import type { OnOrderAction, OrderRights } from './orderActions'
import { amountDue } from './orderPayment'
import { canReturnOrder } from './orderStatus'
import { useOrderDetails } from './queries'

const ORDER_DETAILS_SECTIONS = [
  { id: 'details', label: 'التفاصيل' },
  { id: 'history', label: 'سجل الحركات', icon: Clock },
] as const

type OrderDetailsDrawerProps = {
  /** None closes the drawer. */
  orderId: number | null
  /** The order as it stands in the list, if it is there. */
  row: OrderRow | undefined
  rights: OrderRights
  online: boolean
  /** A status, a return or an assignment is on its way. */
  writing: boolean
  onAction: OnOrderAction
  onClose: () => void
}

export function OrderDetailsDrawer(props: OrderDetailsDrawerProps) {
  const { orderId, row, rights, online, writing, onAction, onClose } = props
  useTimeFormat()
  const { data: details, error, refetch } = useOrderDetails(orderId)
  const order = details?.order
  const due = order ? amountDue(order.total ?? 0, order.paid_amount ?? 0, order.payment ?? '') : 0
  const offers = {
    pay: rights.pay && online && (row ? row.can_pay : due > 0),
    print: rights.print,
    cancel: rights.cancel && online && (row?.can_cancel ?? false),
    return: rights.return && online && !writing && order !== undefined && canReturnOrder(order),
  }
  const act = (action: Parameters<OnOrderAction>[0]) => () => orderId !== null && onAction(action, orderId)

  return (
    <DetailsDrawer
      open={orderId !== null}
      title={`الطلب #${orderId}`}
      subtitle={order && formatShortDateTime(order.created_at)}
      onClose={onClose}
      actions={
        <>
          {rights.manage && online && order?.can_edit_invoice && (
            <button type="button" className="k-btn sm" onClick={act('edit')}>
              <Pencil className="i" />
              تعديل سريع
            </button>
          )}
          <IconButton label="فتح في KESTAV" size="small" onClick={() => orderId !== null && openOnServer(orderId)}>
            <ExternalLink className="i s flip" />
          </IconButton>
        </>
      }
      footer={
        Object.values(offers).some(Boolean) && (
          <>
            {offers.pay && (
              <button type="button" className="k-btn primary" onClick={act('pay')}>
                <CreditCard className="i" />
                تسديد{due > 0 && ` · ${formatMoney(due)}`}
              </button>
            )}
            {offers.print && (
              <button type="button" className="k-btn" onClick={act('print')}>
                <Printer className="i" />
                طباعة
              </button>
            )}
            {offers.cancel && (
              <button type="button" className="k-btn danger-quiet ms-auto" onClick={act('cancel')}>
                إلغاء
              </button>
            )}
            {offers.return && (
              <span className="ms-auto flex items-center gap-2">
                <button type="button" className="k-btn danger-quiet" onClick={act('return')}>
                  إرجاع الطلب
                </button>
                <FeatureExplainer
                  label="شرح إرجاع الطلب"
                  text="إرجاع كامل بعد استلام القطع: تختار فرع الاستلام وتراجع التأكيد، ثم يُحدث المخزون والدفعات والدين والأقساط والسجل دون تكرار. طلب «تم الطلب» يستخدم الإلغاء؛ الإرجاع الجزئي ليس ضمن هذه العملية."
                />
              </span>
            )}
          </>
        )
      }
    >
      {orderId !== null && (
        <OrderSections key={orderId} orderId={orderId}>
          <OrderDetailsSection
            details={details}
            error={error && failureMessage(error)}
            onRetry={() => void refetch()}
            due={due}
            agent={row?.delivery_agent ?? null}
            canAssign={rights.manage && online}
            onAction={onAction}
          />
        </OrderSections>
      )}
    </DetailsDrawer>
  )
}

/** Every order starts with its details. */
function OrderSections({ orderId, children }: { orderId: number; children: React.ReactNode }) {
  const [section, setSection] = useState<(typeof ORDER_DETAILS_SECTIONS)[number]['id']>('details')
  return (
    <>
      <TabStrip segment label="أقسام الطلب" tabs={ORDER_DETAILS_SECTIONS} value={section} onChange={setSection} />
      {section === 'details' ? children : <OrderHistoryTimeline orderId={orderId} active />}
    </>
  )
}

const openOnServer = (orderId: number) =>
  void orders.openInKestav(orderId).catch((error: unknown) => toast.error(failureMessage(error)))
