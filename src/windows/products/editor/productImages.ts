import { MAX_TOTAL_UPLOAD_BYTES, MAX_UPLOAD_BYTES } from '../../../../shared/ipc'
import type { ImageUpload, OptionImage } from '../../../api/kestav/products'

export const PRODUCT_IMAGE_TYPES = 'image/png,image/jpeg,image/webp,image/gif'

/** A picture that goes with the save, and the address under which the page shows it. */
export type ChosenImage = { upload: ImageUpload; preview: string }

/** What becomes of an option's picture, by the option's name. */
export type OptionPhotos = ReadonlyMap<string, ChosenImage | { remove: true }>

export function imageProblem({ type, size }: Pick<File, 'type' | 'size'>): string | null {
  if (!PRODUCT_IMAGE_TYPES.split(',').includes(type)) return 'الصورة يجب أن تكون PNG أو JPG أو WEBP.'
  return size > MAX_UPLOAD_BYTES ? 'حجم الصورة أكبر من 8 ميغابايت.' : null
}

export const optionImages = (photos: OptionPhotos): OptionImage[] =>
  [...photos].map(([name, photo]) => ('remove' in photo ? { name, remove: true } : { name, upload: photo.upload }))

export function areTooLarge(main: ImageUpload | undefined, options: readonly OptionImage[]): boolean {
  const uploads = [main, ...options.map((image) => ('upload' in image ? image.upload : undefined))]
  return uploads.reduce((total, upload) => total + (upload?.data.byteLength ?? 0), 0) > MAX_TOTAL_UPLOAD_BYTES
}
