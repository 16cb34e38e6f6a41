import { type RefObject, useState } from 'react'
import { type ProductDetails, products } from '../../../api/kestav/products'
import { announceSavedForm } from '../../../api/request'
import { toast } from '../../../state/toasts'
import { useRead } from '../../../ui/lists/useRead'
import { useStable } from '../../../ui/useStable'
import { failureMessage, isOutcomeOpen, Refusal } from '../../../ui/writes/failures'
import { newestOf } from '../../../ui/writes/overNewest'
import { useCommand } from '../../../ui/writes/useCommand'
import { productDetailsQuery } from '../queries'
import type { ProductEditorTarget } from './editorTarget'
import { notYetAdded } from './ProductOptionsEditor'
import {
  emptyProductForm,
  isSameForm,
  type ProductForm,
  productFields,
  productFormDiff,
  productToForm,
} from './productForm'
import { areTooLarge, optionImages } from './productImages'
import { newRows, optionsOverNewest, type ProductOptions, totalQuantity } from './productOptions'
import { useProductImages } from './useProductImages'

type Draft = {
  /** The server's record from which the form was filled last. */
  loaded: ProductDetails | null
  initial: ProductForm
  form: ProductForm
  /** Null until the options are touched. */
  options: ProductOptions | null
}

const startOf = (details: ProductDetails | undefined): Draft => {
  const form = details ? productToForm(details) : emptyProductForm
  return { loaded: details ?? null, initial: form, form, options: null }
}

/** A newer record fills the form as long as the user hasn't touched it; the stock on screen is always the newest. */
function withDetails(draft: Draft, details: ProductDetails): Draft {
  const { loaded, initial, form } = draft
  const options = draft.options && loaded ? optionsOverNewest(draft.options, loaded, details) : draft.options
  if (loaded && !isSameForm(initial, form)) return { ...draft, loaded: details, options }
  return { ...startOf(details), options }
}

/** The server keeps all options as they are sent; the stock it compares with what the user has seen. */
async function newestOptions(id: number, options: ProductOptions, loaded: ProductDetails): Promise<ProductOptions> {
  const newest = await newestOf(products.details(id))
  return { ...optionsOverNewest(options, loaded, newest), expected_stock: options.expected_stock }
}

type ProductSave = { form: ProductForm; addAnother: boolean }

type ProductEditorInputs = {
  target: ProductEditorTarget
  sheet: RefObject<HTMLElement | null>
  /** The sheet has closed, and nobody sees what it says. */
  isGone: () => boolean
  onClose: () => void
  onFocusName: () => void
  /** The form is empty again, for the next product. */
  onNext: () => void
}

/** One opening of the product editor: what is typed and chosen in it, and its save. */
export function useProductEditor({ target, sheet, isGone, onClose, onFocusName, onNext }: ProductEditorInputs) {
  const id = target.kind === 'edit' ? target.id : null
  const query = useRead(productDetailsQuery(id))
  const [draft, setDraft] = useState(() => startOf(query.data))
  const details = query.data
  // From the newest draft: a letter typed meanwhile may not have been drawn yet.
  if (details && details !== draft.loaded) setDraft((now) => withDetails(now, details))
  const { loaded, initial, form, options } = draft
  const [problem, setProblem] = useState<string | null>(null)
  const images = useProductImages(setProblem)

  const save = useCommand<ProductSave>('unkeyed', {
    // What changes a product may go out twice.
    record: id === null ? 'products/new' : undefined,
    several: true,
    send: async ({ body: { form } }) => {
      const main = images.main?.upload
      const photos = optionImages(images.photos)
      if (areTooLarge(main, photos)) throw new Refusal('مجموع الصور لا يتجاوز 32 ميغابايت؛ اختر صوراً أصغر.')
      if (id !== null) {
        const product_options = options && loaded ? JSON.stringify(await newestOptions(id, options, loaded)) : undefined
        return products.update(id, { ...productFormDiff(initial, form), product_options }, main, photos)
      }
      const product_options = options ? JSON.stringify(options) : undefined
      const added = newRows(options)
      const opening_stock = added.length > 0 ? totalQuantity(added) : form.openingStock
      const record = { ...productFields(form), product_options, opening_stock, colors: options?.rows }
      return products.create(record, main, photos)
    },
    success: ({ form: { name } }) => (id === null ? `تمت إضافة «${name.trim()}»` : `تم حفظ تعديلات «${name.trim()}»`),
    onSaved(_result, { form, addAnother }) {
      if (isGone()) return
      // The focus may have been outside when the save began.
      announceSavedForm(sheet.current)
      if (!addAnother) return onClose()
      const { category, brand, unit } = form
      const next = { ...emptyProductForm, category, brand, unit }
      setDraft({ loaded: null, initial: next, form: next, options: null })
      images.clear()
      onNext()
    },
    onFailed(error) {
      if (isGone()) toast.error(failureMessage(error))
      // The sentence on how to go on says it all.
      else if (id !== null || !isOutcomeOpen(error)) setProblem(failureMessage(error))
    },
    refreshes: ['products', 'pos'],
    offline: 'لا يمكن الحفظ بدون اتصال بـ KESTAV.',
  })

  const isDirty = !isSameForm(initial, form) || images.main !== null || options !== null || images.photos.size > 0
  const isBlocked = id !== null && !loaded
  const isSaving = useStable(() => save.isPending)

  function submit(addAnother: boolean) {
    if (isSaving() || images.isReading || isBlocked) return
    if (!form.name.trim()) {
      setProblem('يرجى إدخال اسم المنتج.')
      return onFocusName()
    }
    const waiting = notYetAdded(sheet.current)
    if (waiting) {
      setProblem('أضف الصفة أو الخيار الذي كتبته، أو امسحه، ثم احفظ.')
      return waiting.focus()
    }
    if (id !== null && !isDirty) return onClose()
    setProblem(null)
    save.submit(() => ({ form, addAnother }))
  }

  return {
    id,
    details: loaded,
    form,
    options,
    images,
    problem: problem ?? (id === null ? save.says : null),
    isDirty,
    isBlocked,
    isSaving: save.isPending,
    loadError: isBlocked ? query.error : null,
    retry: () => void query.refetch(),
    /** When the product was last read, in epoch milliseconds. */
    readAt: query.dataUpdatedAt,
    /** What is being saved stays as it is. */
    change: useStable((edit: Partial<ProductForm>) => {
      if (isSaving()) return
      setDraft((now) => ({ ...now, form: { ...now.form, ...edit } }))
      // What it complained of may be put right.
      setProblem(null)
    }),
    changeOptions(next: ProductOptions | null) {
      if (isSaving()) return
      images.keepPhotosOf(next?.rows.map(({ name }) => name) ?? [])
      setDraft((now) => ({ ...now, options: next }))
      setProblem(null)
    },
    pickImage: (file: File) => !isSaving() && images.pickMain(file),
    pickPhoto(option: string, file: File | null) {
      if (isSaving()) return
      if (file) images.pickPhoto(option, file)
      else
        images.removePhoto(option, loaded?.colors.some(({ name, image_url }) => name === option && image_url) ?? false)
    },
    submit,
  }
}
export type ProductEditing = ReturnType<typeof useProductEditor>
