export const SAMPLE_RATE = 16_000
const HEADER = 44
const BYTES_PER_SAMPLE = 2

/** One channel of samples between -1 and 1 as a WAV file. */
export function wavFile(samples: Float32Array): Uint8Array<ArrayBuffer> {
  const size = samples.length * BYTES_PER_SAMPLE
  const file = new DataView(new ArrayBuffer(HEADER + size))
  function text(at: number, letters: string) {
    for (const [index, letter] of [...letters].entries()) file.setUint8(at + index, letter.charCodeAt(0))
  }
  text(0, 'RIFF')
  file.setUint32(4, 36 + size, true)
  text(8, 'WAVEfmt ')
  file.setUint32(16, 16, true)
  file.setUint16(20, 1, true) // PCM
  file.setUint16(22, 1, true) // channels
  file.setUint32(24, SAMPLE_RATE, true)
  file.setUint32(28, SAMPLE_RATE * BYTES_PER_SAMPLE, true)
  file.setUint16(32, BYTES_PER_SAMPLE, true)
  file.setUint16(34, 8 * BYTES_PER_SAMPLE, true)
  text(36, 'data')
  file.setUint32(40, size, true)
  samples.forEach((sample, index) => {
    const level = Math.max(-1, Math.min(1, sample))
    file.setInt16(HEADER + index * BYTES_PER_SAMPLE, level * (level < 0 ? 32_768 : 32_767), true)
  })
  return new Uint8Array(file.buffer)
}
