import { type ComponentProps, type InputEvent, useEffect, useState } from 'react'
import { useStable } from '../useStable'
import { DateField } from './DateField'
import { MonthField } from './MonthField'

/** While a year is typed, its first digits make a date too: 0002, 0020, 0202. */
const FIRST_YEAR = '1000'
/** The "3" of "31" makes one as well; the other key follows within this time. */
const PAUSE_MS = 500

type Settled = {
  value: string
  onChange: (value: string) => void
  /** Without it an emptied field leaves the list as it is, too. */
  clearable?: boolean
}

function useSettled({ value, onChange, clearable = false }: Settled) {
  const [typed, setTyped] = useState<string | null>(null)
  /** A whole date that the list doesn't follow yet. */
  const [coming, setComing] = useState<string | null>(null)
  const settle = useStable(() => {
    setComing(null)
    if (coming !== null && coming !== value) onChange(coming)
  })
  useEffect(() => {
    if (coming === null) return
    const timer = setTimeout(settle, PAUSE_MS)
    return () => clearTimeout(timer)
  }, [coming, settle])
  return {
    value: typed ?? value,
    onChange: setTyped,
    onInput({ currentTarget: { value: date, validity } }: InputEvent<HTMLInputElement>) {
      setComing(date >= FIRST_YEAR || (clearable && date === '' && !validity.badInput) ? date : null)
    },
    onBlur() {
      settle()
      setTyped(null)
    },
  }
}

/** A day that narrows a list or report. Half-typed, it leaves the list as it is. */
export const FilterDay = ({ value, onChange, clearable, ...input }: Settled & ComponentProps<typeof DateField>) => (
  <DateField {...input} {...useSettled({ value, onChange, clearable })} />
)

/** The same for a month. */
export const FilterMonth = ({ value, onChange, clearable, ...input }: Settled & ComponentProps<typeof MonthField>) => (
  <MonthField {...input} {...useSettled({ value, onChange, clearable })} />
)
