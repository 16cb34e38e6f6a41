import type { Desktop } from '../../platform/types'

let running: Desktop | undefined

/** The desktop layer that this process started. */
export function desktop(): Desktop {
  if (!running) throw new Error('the desktop has not started')
  return running
}

/** Called once at start-up; a test puts its own small desktop in place. */
export function setDesktop(started: Desktop): void {
  running = started
}
