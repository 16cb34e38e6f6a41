/** The kinds of code that stand on products. */
const FORMATS = ['ean_13', 'ean_8', 'code_128', 'code_39', 'upc_a', 'upc_e', 'qr_code']

/** The browser's own detector, which only some systems have. */
type Detector = { detect: (image: HTMLVideoElement) => Promise<{ rawValue: string }[]> }
declare global {
  var BarcodeDetector:
    | { new (options: { formats: string[] }): Detector; getSupportedFormats: () => Promise<string[]> }
    | undefined
}

/** The text of the code in the picture that the camera shows; null when there is none. */
export type ReadPicture = (video: HTMLVideoElement) => Promise<string | null>

/** Undefined when the browser can't read any of the formats itself. */
export async function nativeReader(): Promise<ReadPicture | undefined> {
  const { BarcodeDetector } = globalThis
  const supported = (await BarcodeDetector?.getSupportedFormats()) ?? []
  const formats = supported.filter((format) => FORMATS.includes(format))
  if (!BarcodeDetector || formats.length === 0) return undefined
  const detector = new BarcodeDetector({ formats })
  return async (video) => (await detector.detect(video))[0]?.rawValue || null
}

const GONE_MS = 1_200

/** Tells the codes that come into view from those that stay there. A code counts again once it was out of sight. */
export function createSight(): (code: string | null, now: number) => boolean {
  let last: string | null = null
  let seenAt = 0
  return (code, now) => {
    const wasGone = now - seenAt > GONE_MS
    if (code === null) {
      if (wasGone) last = null
      return false
    }
    const isNew = code !== last || wasGone
    last = code
    seenAt = now
    return isNew
  }
}
