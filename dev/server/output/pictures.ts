import { deflateSync } from 'node:zlib'
import { crc32 } from './crc32'

type Colour = readonly [red: number, green: number, blue: number]

const HUES: readonly Colour[] = [
  [122, 30, 58],
  [86, 66, 168],
  [38, 110, 165],
  [46, 125, 87],
  [176, 118, 32],
  [92, 98, 122],
]
const SIZE = 240

const between = (value: number, low: number, high: number) => value >= low && value <= high
const mix = (from: Colour, to: Colour, share: number) => from.map((part, at) => part + ((to[at] ?? 0) - part) * share)

/** Simple outlines on a square from -1 to 1, each standing for a kind of product. */
const SHAPES: readonly ((x: number, y: number) => boolean)[] = [
  // a plug
  (x, y) =>
    (between(x, -0.34, 0.34) && between(y, -0.2, 0.45)) || (between(Math.abs(x), 0.12, 0.2) && between(y, -0.5, -0.2)),
  // headphones
  (x, y) =>
    (between(Math.hypot(x, y), 0.42, 0.52) && y < 0.1) || (between(Math.abs(x), 0.36, 0.56) && between(y, 0.05, 0.45)),
  // a watch
  (x, y) => (between(x, -0.3, 0.3) && between(y, -0.32, 0.32)) || (between(x, -0.18, 0.18) && between(y, -0.62, 0.62)),
  // a cable
  (x, y) => Math.abs(y - 0.3 * Math.sin(x * 6)) < 0.07 && between(x, -0.6, 0.6),
  // a box
  (x, y) => between(x, -0.45, 0.45) && between(y, -0.3, 0.42) && !between(y, -0.08, -0.02),
]

/** A small picture of a product. Equal numbers always give the same picture. */
export function productPicture(productId: number, optionNumber = 0): Uint8Array {
  const hue = HUES[(productId + optionNumber) % HUES.length] as Colour
  const shape = SHAPES[productId % SHAPES.length] as (typeof SHAPES)[number]
  const rows = Buffer.alloc(SIZE * (SIZE * 3 + 1))
  for (let row = 0; row < SIZE; row++)
    for (let column = 0; column < SIZE; column++) {
      const [x, y] = [(column / SIZE) * 2 - 1, (row / SIZE) * 2 - 1]
      const colour = mix(hue, [255, 255, 255], shape(x, y) ? 0.1 : 0.84 + 0.06 * y)
      rows.set(colour, row * (SIZE * 3 + 1) + 1 + column * 3)
    }
  return png(rows)
}

/** Packs rows of RGB pixels, each behind a filter byte of 0, into a PNG file. */
function png(rows: Buffer) {
  const chunk = (type: string, data: Buffer) => {
    const content = Buffer.concat([Buffer.from(type), data])
    const size = Buffer.alloc(4)
    size.writeUInt32BE(data.length)
    const check = Buffer.alloc(4)
    check.writeUInt32BE(crc32(content))
    return Buffer.concat([size, content, check])
  }
  const header = Buffer.alloc(13)
  header.writeUInt32BE(SIZE, 0)
  header.writeUInt32BE(SIZE, 4)
  header.set([8, 2], 8)
  const signature = Buffer.from('89504e470d0a1a0a', 'hex')
  return Buffer.concat([
    signature,
    chunk('IHDR', header),
    chunk('IDAT', deflateSync(rows)),
    chunk('IEND', Buffer.alloc(0)),
  ])
}
