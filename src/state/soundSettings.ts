import { z } from 'zod'
import { storedSettings } from './storedSettings'

type SoundSettings = {
  enabled: boolean
  /** The typing sound alone; the others follow `enabled`. */
  typing: boolean
  /** Percent; 0 silences everything. */
  volume: number
}

export const SoundSettingsStore = storedSettings<SoundSettings>(
  'kestav-management:sounds',
  { enabled: true, typing: true, volume: 30 },
  {
    enabled: z.boolean(),
    typing: z.boolean(),
    volume: z.number().transform((percent) => Math.round(Math.min(Math.max(percent, 0), 100))),
  },
)
