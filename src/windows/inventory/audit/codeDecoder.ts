import {
  BarcodeFormat,
  BinaryBitmap,
  ChecksumException,
  DecodeHintType,
  FormatException,
  HybridBinarizer,
  MultiFormatReader,
  NotFoundException,
  RGBLuminanceSource,
} from '@zxing/library'
import type { ReadPicture } from './cameraCodes'

/** No code in the picture, or only a part of one. */
const UNREADABLE = [NotFoundException, ChecksumException, FormatException]
const { EAN_13, EAN_8, CODE_128, CODE_39, UPC_A, UPC_E, QR_CODE } = BarcodeFormat

/** Reads codes where the browser can't. Large: loaded when the camera needs it. */
export function createDecoder(): ReadPicture {
  const reader = new MultiFormatReader()
  reader.setHints(
    new Map<DecodeHintType, unknown>([
      [DecodeHintType.POSSIBLE_FORMATS, [EAN_13, EAN_8, CODE_128, CODE_39, UPC_A, UPC_E, QR_CODE]],
      [DecodeHintType.TRY_HARDER, true],
    ]),
  )
  const canvas = document.createElement('canvas')
  const context = canvas.getContext('2d', { willReadFrequently: true })
  return async (video) => {
    const { videoWidth: width, videoHeight: height } = video
    if (!context || !width || !height) return null
    canvas.width = width
    canvas.height = height
    context.drawImage(video, 0, 0)
    const grey = greyOf(context.getImageData(0, 0, width, height).data)
    try {
      const picture = new BinaryBitmap(new HybridBinarizer(new RGBLuminanceSource(grey, width, height)))
      return reader.decodeWithState(picture).getText() || null
    } catch (error) {
      if (UNREADABLE.some((kind) => error instanceof kind)) return null
      throw error
    }
  }
}

function greyOf(pixels: Uint8ClampedArray): Uint8ClampedArray {
  const grey = new Uint8ClampedArray(pixels.length / 4)
  for (let at = 0; at < grey.length; at++) {
    const [red, green, blue] = [pixels[at * 4] ?? 0, pixels[at * 4 + 1] ?? 0, pixels[at * 4 + 2] ?? 0]
    grey[at] = 0.3 * red + 0.59 * green + 0.11 * blue
  }
  return grey
}
