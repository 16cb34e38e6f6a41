import type { ReactNode } from 'react'
import { joinClasses } from '../../../ui/classes'

type LongListProps = { label: string; className?: string; children: ReactNode }

/** A list of any length: its rows are laid out and painted only once they come into view. */
export const LongList = ({ label, className, children }: LongListProps) => (
  <ul
    aria-label={label}
    className={joinClasses('[&>li]:[contain-intrinsic-size:auto_40px] [&>li]:[content-visibility:auto]', className)}
  >
    {children}
  </ul>
)
