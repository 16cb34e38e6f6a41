const TABLE = Uint32Array.from({ length: 256 }, (_, value) => {
  let entry = value
  for (let bit = 0; bit < 8; bit++) entry = entry & 1 ? (entry >>> 1) ^ 0xedb88320 : entry >>> 1
  return entry
})

/** The checksum of PNG and ZIP files. Node has its own only since 20.15. */
export function crc32(bytes: Uint8Array) {
  let check = 0xffffffff
  for (const byte of bytes) check = (check >>> 8) ^ (TABLE[(check ^ byte) & 255] as number)
  return (check ^ 0xffffffff) >>> 0
}
