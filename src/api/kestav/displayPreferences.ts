import { z } from 'zod'
import { type TimeFormat, timeFormatSchema } from '../../../shared/session'
import { get, post } from './calls'
import { okEnvelope } from './schemas'

const BASE = '/api/v1/desktop/display-preferences'
const displayPreferencesSchema = okEnvelope({
  time_format: timeFormatSchema,
  timezone: z.literal('Asia/Baghdad'),
})

/** How the whole company shows times. */
export const displayPreferences = {
  get: () => get(BASE, displayPreferencesSchema),
  set: (format: TimeFormat) => post(BASE, displayPreferencesSchema, { time_format: format }),
}
