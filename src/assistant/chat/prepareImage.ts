const TYPES = ['image/png', 'image/jpeg', 'image/webp']
const MAX_BYTES = 12 * 1024 * 1024
const MAX_PIXELS = 60_000_000
const LONGER_SIDE = 1_280
const MAX_TEXT = 3_000_000

/** What the model needs of a picture and the host accepts: a small JPEG as base64 text. */
export async function prepareImage(file: File): Promise<string> {
  if (!TYPES.includes(file.type) || file.size > MAX_BYTES) {
    throw new Error('اختر صورة PNG أو JPEG أو WebP بحجم أقل من 12 MB')
  }
  const address = URL.createObjectURL(file)
  try {
    const picture = new Image()
    picture.src = address
    await picture.decode().catch(() => {
      throw new Error('تعذر تجهيز الصورة')
    })
    return encode(picture)
  } finally {
    URL.revokeObjectURL(address)
  }
}

function encode(picture: HTMLImageElement): string {
  const { naturalWidth: width, naturalHeight: height } = picture
  if (!width || !height || width * height > MAX_PIXELS) throw new Error('أبعاد الصورة غير مناسبة')
  const scale = Math.min(1, LONGER_SIDE / Math.max(width, height))
  const canvas = document.createElement('canvas')
  canvas.width = Math.max(1, Math.round(width * scale))
  canvas.height = Math.max(1, Math.round(height * scale))
  const surface = canvas.getContext('2d')
  if (!surface) throw new Error('معالجة الصور غير متاحة')
  // A JPEG has no transparency: it would turn black.
  surface.fillStyle = '#ffffff'
  surface.fillRect(0, 0, canvas.width, canvas.height)
  surface.drawImage(picture, 0, 0, canvas.width, canvas.height)
  const text = canvas.toDataURL('image/jpeg', 0.82).split(',')[1] ?? ''
  if (!text || text.length > MAX_TEXT) throw new Error('الصورة بعد التحضير أكبر من الحد المسموح')
  return text
}
