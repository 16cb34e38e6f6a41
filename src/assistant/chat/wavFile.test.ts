import { expect, test } from 'vitest'
import { wavFile } from './wavFile'

test('a recording becomes a file that speech servers read', () => {
  const bytes = wavFile(new Float32Array([0, 1, -1, 2, -2, 0.5]))
  const file = new DataView(bytes.buffer)
  expect(new TextDecoder('latin1').decode(bytes.subarray(0, 4))).toBe('RIFF')
  expect(new TextDecoder('latin1').decode(bytes.subarray(8, 16))).toBe('WAVEfmt ')
  const sizes = [4, 24, 28, 40].map((at) => file.getUint32(at, true))
  expect(sizes).toEqual([bytes.length - 8, 16_000, 32_000, 12])
  const samples = Array.from({ length: 6 }, (_, index) => file.getInt16(44 + 2 * index, true))
  // Too loud is cut off, not turned round.
  expect(samples).toEqual([0, 32_767, -32_768, 32_767, -32_768, 16_383])
})
