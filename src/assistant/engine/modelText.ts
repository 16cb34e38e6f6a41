import { isPlainObject } from './toolRecords'

const TOO_DEEP = 'تفاصيل إضافية متاحة في السجل الأصلي'
const MAX_RESULT = 4_500
const MAX_PREVIEW = 3_200

/** A model's answer without its reasoning, also while that is still being written. */
export const stripThinking = (text: string): string => text.replace(/<think>[\s\S]*?(?:<\/think>|$)/gi, '').trimStart()

/** As much of a result as helps a model; the user gets the whole one. */
export function trimToolData(value: unknown, depth = 0): unknown {
  if (depth >= 7) return TOO_DEEP
  if (typeof value === 'string') return value.slice(0, 1_500)
  if (Array.isArray(value)) return value.slice(0, 10).map((entry) => trimToolData(entry, depth + 1))
  if (!isPlainObject(value)) return value
  const entries = Object.entries(value).slice(0, 40)
  return Object.fromEntries(entries.map(([key, entry]) => [key, trimToolData(entry, depth + 1)]))
}

/** The text of the message that answers a tool call. */
export function packToolResult(result: unknown): string {
  const text = JSON.stringify(trimToolData(result))
  if (text.length <= MAX_RESULT) return text
  return JSON.stringify({
    truncated: true,
    notice: 'النتيجة مختصرة؛ اعرض المصدر الكامل للمستخدم ولا تدّعِ اكتمال السجلات.',
    preview: text.slice(0, MAX_PREVIEW),
  })
}
