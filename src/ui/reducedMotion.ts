import type { MotionPreference } from '../state/motionPreference'

export const prefersReducedMotion = (preference: MotionPreference): boolean =>
  preference === 'reduced' || matchMedia('(prefers-reduced-motion: reduce)').matches
