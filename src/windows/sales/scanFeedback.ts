import { requestSound, unlockAudio } from '../../sounds/player'

/** Tells a cashier, whose eyes are on the goods, whether the scanned code is known. */
export function scanFeedback(found = true): void {
  unlockAudio()
  requestSound(found ? 'scan' : 'error')
}
