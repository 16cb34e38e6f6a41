import { NO_DRAFT } from '../../marks'
import { SelectField, type SelectOption } from '../fields/SelectField'

type SortChoiceProps<Sort extends string> = {
  value: Sort
  options: readonly SelectOption<Sort>[]
  /** The order of a list that nobody has sorted. */
  initial: Sort
  onChange: (sort: Sort) => void
}

/** The order of a list, small, at the end of the line above it. */
export const SortChoice = <Sort extends string>({ value, options, initial, onChange }: SortChoiceProps<Sort>) => (
  // biome-ignore lint/a11y/noLabelWithoutControl: the choice is the content
  <label className="k-soft flex items-center gap-2 text-xs" {...NO_DRAFT}>
    ترتيب حسب
    <SelectField
      className="h-8 w-36 text-xs"
      value={value}
      placeholder="اختر الترتيب"
      options={options}
      onChange={(chosen) => onChange((chosen || initial) as Sort)}
    />
  </label>
)
