import { StatusPill } from '../../ui/StatusPill'
import type { Tone } from '../../ui/tones'
import { wordLabel } from '../../ui/wordLabel'
import { FinanceStatusLabels } from './financeWords'

const TONES: Partial<Record<string, Tone>> = {
  posted: 'success',
  paid: 'success',
  matched: 'success',
  pending: 'warning',
  overdue: 'warning',
}

export const FinanceStatusChip = ({ state }: { state: string }) => (
  <StatusPill label={wordLabel(FinanceStatusLabels, state)} tone={TONES[state] ?? 'violet'} />
)
