import type { z } from 'zod'
import { readStored } from '../state/storage'

/** The stored value when it fits its schema; what does not fit stays stored until the next write. */
export function readStoredJson<Value>(key: string, schema: z.ZodType<Value>, fallback: Value): Value {
  const stored = schema.safeParse(readStored(key))
  return stored.success ? stored.data : fallback
}

/** False when the browser refuses to store. */
export function writeStoredJson(key: string, value: unknown): boolean {
  try {
    localStorage.setItem(key, JSON.stringify(value))
    return true
  } catch {
    return false
  }
}
