import { ImagePlus, X } from 'lucide-react'
import type { ProductOption } from '../../../api/kestav/products'
import { mediaUrl } from '../../../api/mediaUrl'
import { formatNumber } from '../../../format'
import { CheckField } from '../../../ui/fields/CheckField'
import { FigureInput } from '../../../ui/fields/FigureInput'
import { FileButton } from '../../../ui/fields/FileButton'
import { SelectField } from '../../../ui/fields/SelectField'
import { IconButton } from '../../../ui/IconButton'
import { ProductFormField } from './ProductFormField'
import { type OptionPhotos, PRODUCT_IMAGE_TYPES } from './productImages'
import type { OptionRow } from './productOptions'

export type ProductOptionRowProps = {
  row: OptionRow
  /** The options that the server holds. */
  existing: readonly ProductOption[]
  creating: boolean
  photos: OptionPhotos
  /** Null takes the picture away. */
  onPhoto: (option: string, file: File | null) => void
  serverUrl: string | null
  busy: boolean
  priceLocked: boolean
  onChange: (change: Partial<OptionRow>) => void
  onRemove: () => void
}

export function ProductOptionRow(props: ProductOptionRowProps) {
  const { row, existing, creating, photos, onPhoto, serverUrl, busy, priceLocked, onChange, onRemove } = props
  const { name, qty, active, source_id } = row
  const isNew = row.id === undefined
  const photo = photos.get(name)
  const image = photo ? ('preview' in photo ? photo.preview : null) : mediaUrl(row.image_url, serverUrl)
  const hasOwnQuantity = isNew && (creating || existing.length === 0 || source_id !== undefined)
  const sources = existing.flatMap((option) =>
    option.id !== undefined && option.qty > 0
      ? [{ value: option.id, label: `${option.name} — ${formatNumber(option.qty)} قطعة` }]
      : [],
  )
  return (
    <li className="k-box grid gap-2.5">
      <div className="flex items-center gap-3">
        <FileButton
          className="k-product-image size-13 flex-none"
          accept={PRODUCT_IMAGE_TYPES}
          aria-label={`صورة ${name}`}
          disabled={busy}
          onFile={(file) => onPhoto(name, file)}
        >
          {image ? <img src={image} alt={`صورة ${name}`} decoding="async" /> : <ImagePlus className="i" />}
        </FileButton>
        <div className="k-grow">
          <b>{name}</b>
          <p className="text-ink-soft text-xs">
            {formatNumber(qty)} قطعة · {image ? 'صورة خاصة' : 'صورة المنتج الأساسية'}
            {image && (
              <button
                type="button"
                className="k-link ms-2"
                aria-label={`إزالة صورة ${name}`}
                disabled={busy}
                onClick={() => onPhoto(name, null)}
              >
                إزالة الصورة
              </button>
            )}
          </p>
        </div>
        <CheckField label="عرض" checked={active} disabled={busy} onChange={(on) => onChange({ active: on })} />
        {isNew && (
          <IconButton label={`إزالة خيار ${name}`} size="small" disabled={busy} onClick={onRemove}>
            <X className="i s" />
          </IconButton>
        )}
      </div>
      <div className="grid grid-cols-3 gap-2">
        <WholeNumber
          caption="سعر الشراء"
          label={`سعر شراء ${name}`}
          placeholder="سعر المنتج"
          value={row.buy_price}
          readOnly={busy}
          disabled={priceLocked}
          onChange={(buy_price) => onChange({ buy_price })}
        />
        <WholeNumber
          caption="سعر البيع"
          label={`سعر بيع ${name}`}
          placeholder="سعر المنتج"
          value={row.sale_price}
          readOnly={busy}
          disabled={priceLocked}
          onChange={(sale_price) => onChange({ sale_price })}
        />
        <WholeNumber
          caption={source_id === undefined ? 'المخزون' : 'كمية التوزيع'}
          label={`مخزون ${name}`}
          value={qty}
          readOnly={busy}
          disabled={!hasOwnQuantity}
          onChange={(quantity) => onChange({ qty: quantity ?? 0 })}
        />
      </div>
      {isNew && existing.length > 0 && (
        <ProductFormField label="توزيع من مخزون موجود (اختياري)">
          <SelectField
            aria-label={`مصدر مخزون ${name}`}
            value={source_id}
            placeholder="يبدأ بصفر — استلام بالمشتريات لاحقاً"
            options={sources}
            disabled={busy}
            onChange={(id) => onChange({ source_id: id || undefined, qty: 0 })}
          />
        </ProductFormField>
      )}
    </li>
  )
}

type WholeNumberProps = {
  caption: string
  label: string
  placeholder?: string
  /** Null shows an empty field: 0 is a price, too. */
  value: number | null
  onChange: (value: number | null) => void
  readOnly: boolean
  disabled: boolean
}

const WholeNumber = ({ caption, label, value, onChange, ...input }: WholeNumberProps) => (
  // biome-ignore lint/a11y/noLabelWithoutControl: the control is the content
  <label className="k-field">
    <span className="cap text-xs">{caption}</span>
    <FigureInput
      {...input}
      aria-label={label}
      value={value === null ? '' : String(Math.round(value))}
      onChange={(figure) => onChange(figure ? Number(figure) : null)}
    />
  </label>
)
