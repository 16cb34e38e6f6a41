import { MapPin, UserRoundPlus } from 'lucide-react'
import type { PosBootstrap } from '../../../api/kestav/pos'
import { CartStore } from '../../../state/cart'
import { toast } from '../../../state/toasts'
import { NewCustomerForm } from './NewCustomerForm'

type PosCustomerPanelProps = {
  bootstrap: PosBootstrap | undefined
  /** The cart is being sold. */
  locked: boolean
  isAdding: boolean
  onAdding: (isAdding: boolean) => void
}

/** Who the goods are for. */
export function PosCustomerPanel({ bootstrap, locked, isAdding, onAdding }: PosCustomerPanelProps) {
  const customer = CartStore((s) => s.customer)
  const { setCustomer } = CartStore.getState()
  if (isAdding) {
    return (
      <NewCustomerForm
        bootstrap={bootstrap}
        locked={locked}
        onAdded={(added) => {
          setCustomer(added)
          onAdding(false)
          toast.success(`تم حفظ الزبون ${added.name}`)
        }}
        onClose={() => onAdding(false)}
      />
    )
  }
  const place = [customer?.city, customer?.address].filter(Boolean).join(' — ')
  return (
    <section className="k-panel k-card" aria-label="الزبون" inert={locked}>
      <header>
        <h2>الزبون</h2>
        {customer && (
          <button type="button" className="k-link end" onClick={() => setCustomer(null)}>
            تغيير
          </button>
        )}
      </header>
      <div className="rows pb-3.5">
        {customer ? (
          <>
            <div className="k-toolbar gap-3 pt-1 pb-2.5">
              <span className="k-avatar" aria-hidden="true">
                {customer.name.trim()[0]}
              </span>
              <span className="k-grow">
                {/* Where the products stand under the customer, he must leave them room. */}
                <b className="block text-md font-semibold max-[1240px]:truncate" title={customer.name}>
                  {customer.name}
                </b>
                <span className="k-ltr k-soft">{customer.phone}</span>
              </span>
            </div>
            {place && (
              <p className="k-soft flex gap-2 border-t border-line pt-2.5">
                <MapPin className="i s mt-0.5" />
                <span className="max-[1240px]:truncate" title={place}>
                  {place}
                </span>
              </p>
            )}
          </>
        ) : (
          <>
            <p className="k-soft">ابحث عن الزبون بالاسم أو الرقم من الأعلى، أو أضف زبوناً جديداً.</p>
            <button type="button" className="k-btn mt-3" onClick={() => onAdding(true)}>
              <UserRoundPlus className="i" />
              إضافة زبون
            </button>
          </>
        )}
      </div>
    </section>
  )
}
