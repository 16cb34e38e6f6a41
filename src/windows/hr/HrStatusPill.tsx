import { StatusPill } from '../../ui/StatusPill'
import type { Tone } from '../../ui/tones'
import { hrLabel } from './hrWords'

const TONES: Record<string, Tone> = {
  active: 'success',
  present: 'success',
  approved: 'success',
  paid: 'success',
  repaid: 'success',
  absent: 'danger',
  rejected: 'danger',
  terminated: 'danger',
  late: 'warning',
  pending: 'warning',
  repaying: 'warning',
}

/** The state of an employee, a working day, a request or a payment. */
export const HrStatusPill = ({ state }: { state: string }) => (
  <StatusPill label={hrLabel(state)} tone={(Object.hasOwn(TONES, state) && TONES[state]) || 'violet'} />
)
