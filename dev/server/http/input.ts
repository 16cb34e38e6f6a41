import { z } from 'zod'

// How the fields of request bodies are read. Forms send numbers as text, and an open choice as "", 0 or null.

export const text = z
  .string()
  .nullish()
  .transform((value) => value?.trim() ?? '')

export const requiredText = (message: string) => text.refine(Boolean, message)

export const number = z.union([
  z.number(),
  z
    .string()
    .trim()
    .regex(/^-?\d+(\.\d+)?$/)
    .transform(Number),
])

/** Whole dinars above 0. */
export const amount = number.refine((value) => Number.isInteger(value) && value > 0, 'أدخل مبلغاً صحيحاً أكبر من صفر.')

export const flag = z
  .union([z.boolean(), z.enum(['1', '0', 'true', 'false', '']), z.number(), z.null()])
  .optional()
  .transform((value) => value === true || value === 1 || value === '1' || value === 'true')

export const id = number.pipe(z.int().positive())

/** The id of what was chosen, or null. */
export const optionalId = z
  .union([number, z.literal(''), z.null()])
  .optional()
  .transform((value) => value || null)

export const date = z.iso.date('التاريخ غير صحيح.')

export const optionalDate = z
  .union([date, z.literal(''), z.null()])
  .optional()
  .transform((value) => value ?? '')

export const key = z.uuid()
