import type { KeyboardEvent, ReactNode } from 'react'
import { ALL_ARROWS, itemByArrow } from './arrowKeys'

export type RadioOption<Value> = { value: Value; label: string; disabled?: boolean }

type RadioGroupProps<Value, Option extends RadioOption<Value>> = {
  label: string
  /** Null: nothing chosen yet. */
  value: Value | null
  options: readonly Option[]
  onChange: (value: Value) => void
  className: string
  disabled?: boolean
  /** What an option shows; its label unless given. */
  children?: (option: Option, checked: boolean) => ReactNode
}

/** One choice of several, drawn as buttons. Tab stops once; the arrow keys choose, as in the platform's own groups. */
export function RadioGroup<Value extends string | number, Option extends RadioOption<Value> = RadioOption<Value>>({
  label,
  value,
  options,
  onChange,
  className,
  disabled = false,
  children = (option) => option.label,
}: RadioGroupProps<Value, Option>) {
  const enabled = options.filter((option) => !option.disabled)
  const tabStop = enabled.find((option) => option.value === value) ?? enabled[0]
  return (
    <div className={className} role="radiogroup" aria-label={label} onKeyDown={chooseByArrow}>
      {options.map((option) => {
        const checked = option.value === value
        return (
          <button
            key={option.value}
            type="button"
            {...{ role: 'radio', 'aria-checked': checked }}
            tabIndex={option === tabStop ? 0 : -1}
            disabled={disabled || option.disabled}
            onClick={() => onChange(option.value)}
          >
            {children(option, checked)}
          </button>
        )
      })}
    </div>
  )
}

function chooseByArrow(event: KeyboardEvent<HTMLElement>) {
  const radios = [...event.currentTarget.querySelectorAll<HTMLElement>('[role="radio"]:not(:disabled)')]
  const radio = itemByArrow(event.key, ALL_ARROWS, radios, event.target as HTMLElement)
  if (!radio) return
  event.preventDefault()
  radio.focus()
  radio.click()
}
