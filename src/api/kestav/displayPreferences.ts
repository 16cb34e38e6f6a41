import { z } from 'zod'
import { type TimeFormat, timeFormatSchema } from '../../../shared/session'
import { apiRequest } from '../request'
import { okEnvelope } from './schemas'

const path = '/api/v1/desktop/display-preferences'
const displayPreferencesSchema = okEnvelope({
  time_format: timeFormatSchema,
  timezone: z.literal('Asia/Baghdad'),
})
export type DisplayPreferences = z.infer<typeof displayPreferencesSchema>

/** How the whole company shows times. */
export const displayPreferences = {
  get: () => apiRequest({ method: 'GET', path }, displayPreferencesSchema),
  set: (format: TimeFormat) =>
    apiRequest({ method: 'POST', path, body: { time_format: format } }, displayPreferencesSchema),
}
