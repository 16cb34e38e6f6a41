import type { z } from 'zod'

/** The valid value, or an error with the first broken rule's own text. */
export function checked<T extends z.ZodType>(schema: T, value: unknown, problem?: string): z.output<T> {
  const result = schema.safeParse(value)
  if (!result.success) throw new Error(problem ?? firstProblem(result.error))
  return result.data
}

export const firstProblem = (error: z.ZodError): string => error.issues[0]?.message ?? 'invalid value'
