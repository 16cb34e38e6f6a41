import fs from 'node:fs'
import { syncBuiltinESMExports } from 'node:module'

const { open } = fs.promises

/** Until `empty` is called no byte more fits on the disk. New names still do, as on most file systems. */
export function fillDisk(): { empty(): void } {
  const setOpen = (replacement: typeof open) => {
    fs.promises.open = replacement
    syncBuiltinESMExports()
  }
  setOpen(async (...values) => {
    const handle = await open(...values)
    const { writeFile } = handle
    handle.writeFile = async (data, ...options) => {
      if ((data as Uint8Array).length) {
        throw Object.assign(new Error('no space left on device'), { code: 'ENOSPC' })
      }
      return writeFile.call(handle, data, ...options)
    }
    return handle
  })
  return { empty: () => setOpen(open) }
}
