import type { z } from 'zod'
import { readStored } from '../state/storage'

export { writeStored as writeStoredJson } from '../state/storage'

/** The stored value when it fits its schema; what does not fit stays stored until the next write. */
export function readStoredJson<Value>(key: string, schema: z.ZodType<Value>, fallback: Value): Value {
  const stored = schema.safeParse(readStored(key))
  return stored.success ? stored.data : fallback
}
