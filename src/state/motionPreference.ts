import { z } from 'zod'
import { storedSettings } from './storedSettings'

/** System: follow the system's reduced-motion setting. */
export type MotionPreference = 'system' | 'reduced'

export const MotionPreferenceStore = storedSettings<{ motion: MotionPreference }>(
  'kestav-management:preferences',
  { motion: 'system' },
  { motion: z.enum(['system', 'reduced']) },
)
