import { z } from 'zod'
import { WINDOW_IDS } from '../state/windows'

const date = z
  .string()
  .regex(/^\d{4}-\d{2}-\d{2}$/)
  .optional()

/** A place in the application: a window and, where it matters, what it shows. */
export const navigationTargetSchema = z.strictObject({
  window: z.enum(WINDOW_IDS),
  tab: z.string().max(30).optional(),
  /** The record that is open. */
  entityId: z.int().min(1).optional(),
  period: z.enum(['today', 'yesterday', 'this_month', 'this_week', 'this_year', 'last_month', 'custom']).optional(),
  dateFrom: date,
  dateTo: date,
  page: z.int().min(1).max(1_000_000).optional(),
  scroll: z.number().min(0).max(10_000_000).optional(),
})
export type NavigationTarget = z.infer<typeof navigationTargetSchema>
