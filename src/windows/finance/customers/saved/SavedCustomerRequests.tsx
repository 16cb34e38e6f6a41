import { TriangleAlert } from 'lucide-react'
import { useState } from 'react'
import { formatNumber } from '../../../../format'
import { FeatureExplainer } from '../../../../ui/FeatureExplainer'
import { SavedRequestsDrawer } from './SavedRequestsDrawer'
import { useSavedRequests } from './useSavedRequests'

type SavedCustomerRequestsProps = {
  /** The customers window is on screen. */
  active: boolean
  /** A customer's form is open. */
  editing: boolean
  onConfirmed: (customerId: number) => void
}

/** Says that requests are waiting, and leads to them. Nothing is sent again unless the user wants it. */
export function SavedCustomerRequests({ active, editing, onConfirmed }: SavedCustomerRequestsProps) {
  const { read, items } = useSavedRequests(active)
  const [isOpen, setOpen] = useState(false)
  const failed = read.error !== null || read.data?.error !== undefined
  const isNeeded = items.length > 0 || failed
  return (
    <>
      {isNeeded && (
        <div className="k-note flex-none items-center" data-tone="warning">
          <TriangleAlert className="i" />
          <span role="status">
            {items.length > 0 ? `${formatNumber(items.length)} طلب حفظ يحتاج تأكيد` : 'تعذّر فتح طلبات الحفظ المحفوظة'}
          </span>
          <FeatureExplainer
            label="شرح استرجاع طلبات الحفظ"
            text="نحفظ طلب العميل مشفراً على هذا الجهاز قبل إرساله. إذا انقطع الاتصال أو أُغلق البرنامج قبل تأكيد النتيجة، افتح الطلب وراجع بياناته ثم أعد نفس الطلب. يبقى رقم العملية نفسه لمنع التكرار. يتطلب الاسترجاع اتصالاً وصلاحياتك الحالية، ولا ينفذ تلقائياً."
          />
          <button
            type="button"
            className="k-btn sm ms-auto"
            disabled={editing}
            title={editing ? 'أغلق نموذج العميل أولاً؛ بياناته تبقى في النموذج أثناء التحرير' : undefined}
            onClick={() => setOpen(true)}
          >
            طلبات الحفظ المحفوظة
          </button>
        </div>
      )}
      {isOpen && (
        <SavedRequestsDrawer
          items={items}
          read={read}
          onClose={() => setOpen(false)}
          onConfirmed={(customerId) => {
            setOpen(false)
            onConfirmed(customerId)
          }}
        />
      )}
    </>
  )
}
