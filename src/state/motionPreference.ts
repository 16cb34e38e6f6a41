import { create } from 'zustand'
import { readStored, writeStored } from './storage'

const STORAGE_KEY = 'kestav-management:preferences'

/** System: follow the system's reduced-motion setting. */
export type MotionPreference = 'system' | 'reduced'

function storedMotion(): MotionPreference {
  const stored = readStored(STORAGE_KEY) as { motion?: unknown } | null | undefined
  return stored?.motion === 'reduced' ? 'reduced' : 'system'
}

type MotionPreferenceState = { motion: MotionPreference; setMotion: (motion: MotionPreference) => void }

export const MotionPreferenceStore = create<MotionPreferenceState>()((set) => ({
  motion: storedMotion(),
  setMotion: (motion) => {
    writeStored(STORAGE_KEY, { motion })
    set({ motion })
  },
}))
