import type { ReactNode } from 'react'
import type { RowId } from './selection'

type OptionListProps<Option> = {
  /** Of the list; an option's is this and its own. */
  id: string
  label: string
  options: readonly Option[]
  current: Option | undefined
  onHighlight: (option: Option) => void
  onChoose: (option: Option) => void
  row: (option: Option) => ReactNode
}

/** What a search field has found. The field keeps the focus and names the current option as its own. */
export const OptionList = <Option extends { id: RowId }>(props: OptionListProps<Option>) => (
  <div id={props.id} role="listbox" aria-label={props.label}>
    {props.options.map((option) => (
      <button
        key={option.id}
        id={`${props.id}-${option.id}`}
        type="button"
        {...{ role: 'option', 'aria-selected': option === props.current }}
        tabIndex={-1}
        className={option === props.current ? 'on' : undefined}
        onPointerMove={() => props.onHighlight(option)}
        onMouseDown={(event) => event.preventDefault()}
        onClick={() => props.onChoose(option)}
      >
        {props.row(option)}
      </button>
    ))}
  </div>
)
