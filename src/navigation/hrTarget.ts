import { create } from 'zustand'
import type { HrTarget } from '../state/notifications'

/** Set by whoever sends the user there; the HR window goes to it and empties it. */
export const HrTargetStore = create<{ target: HrTarget | null; set(target: HrTarget | null): void }>()((set) => ({
  target: null,
  set: (target) => set({ target }),
}))
