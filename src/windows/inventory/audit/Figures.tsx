import { joinClasses } from '../../../ui/classes'
import type { Tone } from '../../../ui/tones'
import { formatAuditNumber } from './auditWords'

type Figure = { label: string; value: number | null | undefined; tone?: Tone }

/** A few quantities side by side. */
export const Figures = ({ figures, className }: { figures: readonly Figure[]; className?: string }) => (
  <dl className={joinClasses('audit-figures', className)}>
    {figures.map(({ label, value, tone }) => (
      <div key={label}>
        <dt>{label}</dt>
        <dd data-tone={tone}>
          <bdi dir="ltr">{formatAuditNumber(value)}</bdi>
        </dd>
      </div>
    ))}
  </dl>
)
