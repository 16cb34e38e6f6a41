import { SegmentedChoice } from '../../../ui/fields/SegmentedChoice'

type OptionChoiceProps = {
  label: string
  /** The choices by their values, in their order; the first one holds while nothing is chosen. */
  choices: Readonly<Record<string, string>>
  value: string | undefined
  onChange: (value: string) => void
}

/** One choice of what a report shows. */
export const OptionChoice = ({ label, choices, value, onChange }: OptionChoiceProps) => {
  const options = Object.entries(choices).map(([value, label]) => ({ value, label }))
  return (
    <SegmentedChoice
      size="small"
      label={label}
      value={value ?? options[0]?.value ?? null}
      options={options}
      onChange={onChange}
    />
  )
}
