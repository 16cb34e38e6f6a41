import { type ReactNode, useId } from 'react'
import type { Icon } from '../../../ui/icon'

type ProductFormSectionProps = {
  title: string
  icon: Icon
  /** Stands at the end of the title's line. */
  aside?: ReactNode
  children: ReactNode
}

export function ProductFormSection({ title, icon: SectionIcon, aside, children }: ProductFormSectionProps) {
  const titleId = useId()
  return (
    <section className="k-product-section" aria-labelledby={titleId}>
      <h3>
        <SectionIcon className="i" />
        <span id={titleId}>{title}</span>
        {aside && <span className="ms-auto">{aside}</span>}
      </h3>
      {children}
    </section>
  )
}
