import { create } from 'zustand'

/** A place in the HR window. */
export type HrTarget = { tab: string; person_id: number | null; date: string; month: string | null }

/** Set by whoever sends the user there; the HR window goes to it and empties it. */
export const HrTargetStore = create<{ target: HrTarget | null; set(target: HrTarget | null): void }>()((set) => ({
  target: null,
  set: (target) => set({ target }),
}))
