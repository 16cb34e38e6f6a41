import { z } from 'zod'
import { apiRequest } from '../request'

const hrNotification = z.object({
  key: z.string(),
  type: z.string(),
  title: z.string(),
  body: z.string(),
  date: z.string(),
  tone: z.enum(['info', 'warning', 'success']),
  /** The tab of the HR window that it is about. */
  tab: z.string(),
  person_id: z.number().nullable(),
  month: z.string().nullable(),
})
export type HrNotification = z.infer<typeof hrNotification>
const hrNotifications = z.object({ total: z.number(), items: z.array(hrNotification) })

export const hr = {
  notifications: () => apiRequest({ method: 'GET', path: '/hr/api/notifications' }, hrNotifications),
}
