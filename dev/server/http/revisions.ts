import { createHash } from 'node:crypto'
import { conflict } from './refusal'

/** Plain JSON with sorted members, so that equal contents give equal texts. */
export function canonical(value: unknown): string {
  return JSON.stringify(value, (_key, member: unknown) =>
    member && typeof member === 'object' && !Array.isArray(member)
      ? Object.fromEntries(Object.entries(member).sort(([a], [b]) => (a < b ? -1 : 1)))
      : member,
  )
}

/** 64 hex digits that change whenever the given content does. */
export const revisionOf = (content: unknown) => createHash('sha256').update(canonical(content)).digest('hex')

/** Refuses a change that was made on an older state of the record (its `revision` or `version`). */
export function expectCurrent(sent: unknown, current: string | number) {
  if (String(sent) !== String(current)) throw conflict('تم تعديل البيانات من مستخدم آخر. حدّث الصفحة وأعد المحاولة.')
}

interface Outcome {
  content: string
  result: unknown
}

/**
 * What became of each command that carried an idempotency key. A repeat gets the first outcome; the same key with
 * another content is refused. A refused command leaves its key free, so that the form can send a corrected one.
 */
export class CommandKeys {
  private readonly outcomes = new Map<string, Outcome>()

  once<Result>(key: string, content: unknown, apply: () => Result): Result {
    const text = revisionOf(content)
    const first = this.outcomes.get(key)
    if (first && first.content !== text) throw conflict('معرّف العملية مستخدم لطلب مختلف.')
    if (first) return first.result as Result
    const result = apply()
    this.outcomes.set(key, { content: text, result })
    return result
  }
}
