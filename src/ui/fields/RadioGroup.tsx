import type { KeyboardEvent, ReactNode } from 'react'
import { ALL_ARROWS, itemByArrow } from '../lists/arrowKeys'
import type { Tone } from '../tones'

export type RadioOption<Value> = {
  value: Value
  label: string
  disabled?: boolean
  /** The tooltip. */
  title?: string
  /** Its colour while chosen. */
  tone?: Tone
}

type RadioGroupProps<Value, Option extends RadioOption<Value>> = {
  label: string
  /** Null: nothing chosen yet. */
  value: Value | null
  options: readonly Option[]
  onChange: (value: Value) => void
  /** Enter on the option that is chosen already. */
  onConfirm?: () => void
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
  onConfirm,
  className,
  disabled = false,
  children = (option) => option.label,
}: RadioGroupProps<Value, Option>) {
  const enabled = options.filter((option) => !option.disabled)
  function press(event: KeyboardEvent<HTMLElement>) {
    const isOnChosen = (event.target as HTMLElement).ariaChecked === 'true'
    if (event.key !== 'Enter' || !onConfirm || !isOnChosen) return chooseByArrow(event)
    // A scanner's Enter has been dealt with.
    if (!event.repeat && !event.defaultPrevented) onConfirm()
    event.preventDefault()
  }
  const tabStop = enabled.find((option) => option.value === value) ?? enabled[0]
  return (
    <div className={className} role="radiogroup" aria-label={label} onKeyDown={press}>
      {options.map((option) => {
        const checked = option.value === value
        return (
          <button
            key={option.value}
            type="button"
            {...{ role: 'radio', 'aria-checked': checked }}
            tabIndex={option === tabStop ? 0 : -1}
            disabled={disabled || option.disabled}
            title={option.title}
            data-tone={option.tone}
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
