import { useState } from 'react'
import { baghdadToday } from '../../../../shared/baghdadTime'
import { useFreshDates } from '../../../ui/fields/useFreshDates'
import { chosenPeriod, currentPeriod, type Period } from './period'

/** The period of a report: this month until today, as far as the user hasn't chosen otherwise. */
export function usePeriod() {
  const [{ today }, setDay] = useState(() => ({ today: baghdadToday() }))
  useFreshDates(setDay, ['today'])
  const [chosen, setChosen] = useState<Partial<Period>>({})
  const current = currentPeriod(today)
  return [{ ...current, ...chosen }, (period: Period) => setChosen(chosenPeriod(period, current))] as const
}
