import { ImagePlus } from 'lucide-react'
import { type DragEvent, type RefObject, useState } from 'react'
import { mediaUrl } from '../../../api/mediaUrl'
import { joinClasses } from '../../../ui/classes'
import { FileButton } from '../../../ui/fields/FileButton'
import { selectOnFocus } from '../../../ui/fields/selectOnFocus'
import { TAKES_CODES, TAKES_NO_CODES } from '../../../ui/keys/scannedFields'
import { generateBarcode } from './barcode'
import { ProductFormField } from './ProductFormField'
import { PRODUCT_IMAGE_TYPES } from './productImages'
import type { ProductEditing } from './useProductEditor'

type ProductIdentityProps = {
  editor: ProductEditing
  serverUrl: string | null
  nameField: RefObject<HTMLInputElement | null>
}

/** The product's picture beside its name and codes. */
export function ProductIdentity({ editor, serverUrl, nameField }: ProductIdentityProps) {
  const { form, change, details, images, isSaving } = editor
  return (
    <div className="flex gap-4">
      <ImageTile image={images.main?.preview ?? mediaUrl(details?.image_url, serverUrl)} onPick={editor.pickImage} />
      <div className="k-grow grid content-start gap-3">
        <ProductFormField label="اسم المنتج" required>
          <input
            ref={nameField}
            className="k-input"
            {...TAKES_NO_CODES}
            aria-label="اسم المنتج"
            aria-required="true"
            placeholder="مثال: شاشة LG 50 بوصة 4K"
            autoComplete="off"
            readOnly={isSaving}
            value={form.name}
            onChange={(event) => change({ name: event.target.value })}
          />
        </ProductFormField>
        <div className="grid grid-cols-2 gap-3 @max-[520px]:grid-cols-1">
          <ProductFormField label="SKU">
            <input
              className="k-input text-left [direction:ltr]"
              aria-label="SKU"
              placeholder="TV-LG-50"
              autoComplete="off"
              readOnly={isSaving}
              value={form.sku}
              onChange={(event) => change({ sku: event.target.value })}
            />
          </ProductFormField>
          <ProductFormField
            label="الباركود"
            hint={
              <button
                type="button"
                className="k-link"
                disabled={isSaving}
                onClick={() => change({ barcode: generateBarcode() })}
              >
                توليد
              </button>
            }
          >
            <input
              className="k-input text-left [direction:ltr]"
              {...TAKES_CODES}
              aria-label="الباركود"
              placeholder="امسح أو اكتب"
              autoComplete="off"
              readOnly={isSaving}
              value={form.barcode}
              onFocus={selectOnFocus}
              onChange={(event) => change({ barcode: event.target.value.trim() })}
            />
          </ProductFormField>
        </div>
      </div>
    </div>
  )
}

function ImageTile({ image, onPick }: { image: string | null; onPick: (file: File) => void }) {
  const [over, setOver] = useState(false)
  const hover = (isOver: boolean) => (event: DragEvent) => {
    event.preventDefault()
    setOver(isOver)
  }
  return (
    <FileButton
      className={joinClasses('k-product-image h-32 w-36 flex-none p-3', over && 'over')}
      accept={PRODUCT_IMAGE_TYPES}
      aria-label="صورة المنتج"
      onFile={onPick}
      onDragOver={hover(true)}
      onDragLeave={hover(false)}
      onDrop={(event) => {
        hover(false)(event)
        const [file] = event.dataTransfer.files
        if (file) onPick(file)
      }}
    >
      {image ? (
        <>
          <img src={image} alt="" decoding="async" />
          <span className="change">تغيير الصورة</span>
        </>
      ) : (
        <span className="grid justify-items-center gap-1.5">
          <ImagePlus className="i l" />
          اسحب صورة هنا أو اضغط للاختيار
        </span>
      )}
    </FileButton>
  )
}
