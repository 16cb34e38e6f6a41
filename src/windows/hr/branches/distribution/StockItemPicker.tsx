import { useState } from 'react'
import type { DistributionItemInput } from '../../../../api/kestav/branches'
import { formatNumber } from '../../../../format'
import { branchesMetaQuery } from '../../../../navigation/branchesMeta'
import { toast } from '../../../../state/toasts'
import { NumberInput } from '../../../../ui/fields/NumberInput'
import { SearchField } from '../../../../ui/fields/SearchField'
import { SelectField } from '../../../../ui/fields/SelectField'
import { pressedOnce } from '../../../../ui/keys/pressedOnce'
import { useRead } from '../../../../ui/lists/useRead'
import { PanelCard } from '../../../../ui/PanelCard'
import { FailureNote } from '../../../../ui/writes/FailureNote'
import { branchQueries } from '../queries'

type StockItemPickerProps = { active: boolean; onAdd: (item: DistributionItemInput) => void }

/** Goods that a branch is to send to another. */
export function StockItemPicker({ active, onAdd }: StockItemPickerProps) {
  const { data: meta, error } = useRead({ ...branchesMetaQuery, enabled: active })
  const [fromId, setFromId] = useState<number | null>(null)
  const [toId, setToId] = useState<number | null>(null)
  const [search, setSearch] = useState('')
  /** By branch, product and colour. */
  const [quantities, setQuantities] = useState<Record<string, number>>({})
  const stock = useRead({ ...branchQueries.stock(fromId ?? 0, search), enabled: active && fromId !== null })

  const places = (meta?.scope.branches ?? []).map(({ id, name }) => ({ value: id, label: name }))
  const to = toId === fromId || !places.some(({ value }) => value === toId) ? null : toId
  return (
    <PanelCard title="مخزون">
      {!meta && <FailureNote error={error} missing="الفروع" className="mb-2" />}
      <div className="branch-picker">
        <SelectField
          aria-label="الفرع المصدر"
          placeholder="من فرع…"
          disabled={!meta}
          value={fromId}
          onChange={setFromId}
          options={places}
        />
        <SelectField
          aria-label="الفرع المستلم"
          placeholder="إلى فرع…"
          disabled={!meta}
          value={to}
          onChange={setToId}
          options={places.filter(({ value }) => value !== fromId)}
        />
        <SearchField placeholder="بحث منتج" value={search} onChange={setSearch} scanner />
      </div>
      {fromId !== null && <FailureNote error={stock.error} missing="مخزون الفرع" />}
      {stock.isLoading && <p className="k-faint">جارٍ التحميل…</p>}
      {fromId !== null && stock.data?.items.length === 0 && <p className="k-faint">لا توجد أصناف بهذا البحث</p>}
      {fromId !== null &&
        stock.data?.items.map(({ product_id, variant_name, name, available }) => {
          const key = `${fromId} ${product_id} ${variant_name}`
          const quantity = quantities[key] ?? 0
          return (
            <div key={key} className="flex items-center gap-2 border-line border-t py-1">
              <span className="k-grow">
                {name} {variant_name && <span className="k-soft">{variant_name}</span>}{' '}
                <span className="k-faint">(متاح {formatNumber(available)})</span>
              </span>
              <NumberInput
                kind="exact"
                className="max-w-24"
                placeholder=""
                label={`كمية ${name}`}
                value={quantity}
                onChange={(pieces) => setQuantities({ ...quantities, [key]: pieces })}
              />
              <button
                type="button"
                className="k-btn"
                disabled={to === null || quantity === 0}
                onClick={pressedOnce(() => {
                  if (to === null) return
                  if (!Number.isInteger(quantity) || quantity < 0) return void toast.error('اكتب كمية صحيحة من القطع.')
                  onAdd({
                    type: 'stock',
                    product_id,
                    variant_color: variant_name || null,
                    quantity,
                    from_branch_id: fromId,
                    to_branch_id: to,
                  })
                })}
              >
                إضافة
              </button>
            </div>
          )
        })}
    </PanelCard>
  )
}
