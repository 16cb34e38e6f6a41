import { queryOptions } from '@tanstack/react-query'
import { useState } from 'react'
import { products } from '../../api/kestav/products'
import { SessionStore } from '../../state/session'
import { joinClasses } from '../../ui/classes'
import { SearchPicker } from '../../ui/fields/SearchPicker'
import { formatMoney } from '../../ui/formatMoney'

export type PickedProduct = {
  id: number
  name: string
  /** What it sells for. */
  price: number
}

type ProductPickerProps = {
  label: string
  /** Null shows the search field. */
  value: PickedProduct | null
  onPick: (product: PickedProduct | null) => void
  className?: string
}

const FOUND = 8

const findProducts = (search: string) =>
  queryOptions({
    queryKey: ['productLinks', 'search', search],
    queryFn: async () => {
      // Who sets prices may lack this right, and a refused read ends his offline access.
      if (!SessionStore.getState().session?.permissions.includes('can_manage_inventory')) return []
      return (await products.list({ page: 1, pageSize: FOUND, search })).rows
    },
  })

/** Finds one product by name or model. A search that finds nothing shows nothing. */
export function ProductPicker({ label, value, onPick, className }: ProductPickerProps) {
  const [changing, setChanging] = useState(false)
  if (value) {
    return (
      <p className={joinClasses('flex items-center gap-1.5', className)}>
        <span className="whitespace-nowrap">{label}:</span>{' '}
        <b className="k-cut" title={value.name}>
          {value.name}
        </b>{' '}
        <button
          type="button"
          className="k-link"
          aria-label={`تغيير ${label}`}
          onClick={() => {
            setChanging(true)
            onPick(null)
          }}
        >
          تغيير
        </button>
      </p>
    )
  }
  return (
    <SearchPicker
      label={label}
      listLabel={`نتائج ${label}`}
      placeholder={`${label} — اكتب الاسم أو الموديل`}
      find={findProducts}
      className={className}
      width={480}
      // The user has just asked to search here.
      autoFocus={changing}
      row={({ name, sku, sale_price }) => (
        <>
          <span className="k-grow">
            {name}
            {sku && (
              <>
                {' · '}
                <span className="k-ltr whitespace-nowrap">{sku}</span>
              </>
            )}
          </span>
          <span className="k-soft">{` · ${formatMoney(sale_price)}`}</span>
        </>
      )}
      onChoose={({ id, name, sale_price }) => onPick({ id, name, price: sale_price })}
    />
  )
}
