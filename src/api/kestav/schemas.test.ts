/*
 * Checks how the shared field readings treat a missing key, null and text at the edge of its
 * range, and how mediaUrl turns an image address into a media URL or null. The field readings go
 * through `read`, which wraps a schema in a one-field object, since a key can only be absent
 * inside an object.
 */
import { expect, test } from 'vitest'
import { z } from 'zod'
import { mediaUrl } from '../mediaUrl'
import {
  dashText,
  exactAmount,
  nullishDefault,
  optionalFlag,
  optionalList,
  optionalNumber,
  optionalText,
  signedExactAmount,
  unwrapSuccessData,
} from './schemas'

/**
 * A parsed value cannot equal this symbol, so a failed parse is never mistaken for null, empty
 * text or false.
 */
const refused = Symbol('refused')
const read = (schema: z.ZodType, value: unknown) => {
  const result = z.object({ field: schema }).safeParse(value === undefined ? {} : { field: value })
  return result.success ? result.data.field : refused
}

test.each([
  { name: 'dashText', schema: dashText, missing: '', null: '' },
  { name: 'optionalText', schema: optionalText, missing: '', null: '' },
  { name: 'optionalNumber', schema: optionalNumber, missing: 0, null: 0 },
  { name: 'optionalFlag', schema: optionalFlag, missing: false, null: refused },
  { name: 'optionalList', schema: optionalList(z.string()), missing: [], null: refused },
  { name: 'nullishDefault', schema: nullishDefault(z.boolean(), true), missing: true, null: true },
])('$name of a missing key and of null', ({ schema, missing, null: ofNull }) => {
  expect(read(schema, undefined)).toEqual(missing)
  expect(read(schema, null)).toEqual(ofNull)
})

test('the dash stands for nothing only where the server writes it so', () => {
  expect(read(dashText, '—')).toBe('')
  expect(read(optionalText, '—')).toBe('—')
})

test('exact amounts keep their digits', () => {
  const digits = '9'.repeat(20)
  expect(read(exactAmount, digits)).toBe(digits)
  // In turn: 21 digits where 20 are allowed, a sign, a fraction, and 2 ** 53, the first integer
  // beyond the safe range that z.int() accepts.
  for (const value of [`${digits}9`, '-5', '1.5', 2 ** 53]) expect(read(exactAmount, value)).toBe(refused)
  expect(read(signedExactAmount, '-5')).toBe('-5')
})

test('an envelope that does not say yes is refused', () => {
  const schema = unwrapSuccessData(z.number())
  expect(schema.parse({ success: true, data: 5 })).toBe(5)
  expect(schema.safeParse({ success: false, data: 5 }).success).toBe(false)
})

test.each([
  ['uploads/x.png', 'kestav-media://media/uploads/x.png'],
  ['https://shop.example/uploads/x.png?v=2', 'kestav-media://media/uploads/x.png'],
  ['HTTPS://other.example/uploads/x.png', null],
  ['', null],
])('the image %s', (address, url) => expect(mediaUrl(address, 'https://shop.example')).toBe(url))
