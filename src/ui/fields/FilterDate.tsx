import { type ComponentProps, type InputEvent, useState } from 'react'
import { DateField } from './DateField'
import { MonthField } from './MonthField'

/** While a year is typed, its first digits make a date too: 0002, 0020, 0202. */
const FIRST_YEAR = '1000'

type Settled = {
  value: string
  onChange: (value: string) => void
  /** Without it an emptied field leaves the list as it is, too. */
  clearable?: boolean
}

function useSettled({ value, onChange, clearable = false }: Settled) {
  const [typed, setTyped] = useState<string | null>(null)
  return {
    value: typed ?? value,
    onChange: setTyped,
    onInput({ currentTarget: { value: date, validity } }: InputEvent<HTMLInputElement>) {
      if (date >= FIRST_YEAR || (clearable && date === '' && !validity.badInput)) onChange(date)
    },
    onBlur: () => setTyped(null),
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
