import type { ComponentProps } from 'react'
import { joinClasses } from '../classes'
import { RadioGroup } from './RadioGroup'

type SegmentedChoiceProps<Value extends string | number> = Omit<
  ComponentProps<typeof RadioGroup<Value>>,
  'className' | 'children'
> & { size?: 'medium' | 'small' /** As wide as its place. */; fill?: boolean }

/** Two to four choices of one setting, side by side. */
export const SegmentedChoice = <Value extends string | number>({
  size,
  fill,
  ...group
}: SegmentedChoiceProps<Value>) => (
  <RadioGroup {...group} className={joinClasses('k-seg', size === 'small' && 'sm', fill && 'fill')} />
)
