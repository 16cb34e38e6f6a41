import type { HrAttachment } from './hrAction'

export const ATTACHMENT_TYPES = ['application/pdf', 'image/png', 'image/jpeg']
const LARGEST_BYTES = 4 * 1024 * 1024

export const isAttachable = ({ size, type }: Pick<File, 'size' | 'type'>): boolean =>
  size <= LARGEST_BYTES && ATTACHMENT_TYPES.includes(type)

/** The file as it travels inside a command. */
export const readAttachment = (file: File): Promise<HrAttachment> =>
  new Promise((resolve, reject) => {
    const reader = new FileReader()
    reader.onload = () => {
      const address = String(reader.result)
      resolve({ filename: file.name, mime: file.type, content: address.slice(address.indexOf(',') + 1) })
    }
    reader.onerror = () => reject(reader.error)
    reader.readAsDataURL(file)
  })
