import { createHash } from 'node:crypto'

/** SHA-256 of a text's UTF-8 bytes, in lower-case hexadecimal. */
export const sha256 = (text: string): string => createHash('sha256').update(text).digest('hex')
export const sha256Json = (value: unknown): string => sha256(JSON.stringify(value))

/**
 * JSON text that does not depend on the order in which an object's members were written. The members follow the
 * platform's own collation, which an update of Node may change: compare with the canonical text of the stored
 * payload, never with a stored digest.
 */
export function canonical(value: unknown): string {
  if (Array.isArray(value)) return `[${value.map(canonical).join(',')}]`
  if (value === null || typeof value !== 'object') return JSON.stringify(value)
  const members = Object.entries(value)
    .filter(([, member]) => member !== undefined)
    .sort(([one], [other]) => one.localeCompare(other))
  return `{${members.map(([name, member]) => `${JSON.stringify(name)}:${canonical(member)}`).join(',')}}`
}
