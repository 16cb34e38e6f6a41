import { FigureInput } from '../../../../ui/fields/FigureInput'
import { LabeledField } from '../../../../ui/fields/LabeledField'

type RuleNumberFieldProps = {
  label: string
  value: number
  /** An emptied field gives 0. */
  onChange: (value: number) => void
}

/** A number that may have a fraction, such as a margin of 12.5 percent. */
export const RuleNumberField = ({ label, value, onChange }: RuleNumberFieldProps) => (
  <LabeledField label={label}>
    <FigureInput kind="fraction" value={String(value)} onChange={(figure) => onChange(Number(figure))} />
  </LabeledField>
)
