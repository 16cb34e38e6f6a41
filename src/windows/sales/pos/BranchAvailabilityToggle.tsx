import { useId, useState } from 'react'
import { branches } from '../../../api/kestav/branches'
import type { PosProduct } from '../../../api/kestav/pos'
import { formatNumber } from '../../../format'
import { useRead } from '../../../ui/lists/useRead'
import { failureMessage } from '../../../ui/writes/failures'

/** Where else the company has the product. */
export function BranchAvailabilityToggle({ product }: { product: PosProduct }) {
  const [open, setOpen] = useState(false)
  const panelId = useId()
  const { data, error } = useRead({
    queryKey: ['branches', 'availability', product.id],
    queryFn: () => branches.availability(product.id),
    enabled: open,
    retry: false,
  })
  const others = data?.rows.filter(({ is_current }) => !is_current)
  return (
    <>
      <button
        type="button"
        className="k-link text-2xs"
        aria-expanded={open}
        aria-controls={panelId}
        onClick={() => setOpen(!open)}
      >
        توفره بالفروع الأخرى
      </button>
      {open && (
        <div id={panelId} className="mt-1 rounded-sm bg-sunken px-2.5 py-1 text-xs">
          {others?.map(({ id, name, quantity }) => (
            <div key={id} className={quantity > 0 ? 'flex justify-between' : 'flex justify-between text-ink-faint'}>
              <span className="k-cut">{name}</span>
              <span className="num">{formatNumber(quantity)}</span>
            </div>
          ))}
          {others?.length === 0 && 'غير متوفر بفرع آخر'}
          {!others && (error ? failureMessage(error) : 'جارٍ التحميل…')}
        </div>
      )}
    </>
  )
}
