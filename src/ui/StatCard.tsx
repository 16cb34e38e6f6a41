import type { CSSProperties, ReactNode } from 'react'
import type { Icon } from './icon'
import type { Tone } from './tones'

/** Where the card's ground starts from on its way to near-white. */
const StatCardTones: Record<Tone, string> = {
  azure: 'color-mix(in srgb, var(--azure-soft) 80%, white)',
  violet: 'color-mix(in srgb, var(--violet-soft) 90%, white)',
  warning: 'color-mix(in srgb, var(--warning-soft) 90%, white)',
  success: 'color-mix(in srgb, var(--success-soft) 80%, white)',
  danger: 'color-mix(in srgb, var(--danger-soft) 90%, white)',
  neutral: 'var(--sunken)',
}

type StatCardProps = {
  label: string
  value: ReactNode
  unit?: string
  icon: Icon
  tone: Tone
  loading?: boolean
  active?: boolean
  /** Makes the card a button, pressed while active. */
  onClick?: () => void
  /** The figure shows, but leads nowhere. */
  disabled?: boolean
}

/** One figure of a list window. */
export function StatCard({
  label,
  value,
  unit,
  icon: CardIcon,
  tone,
  loading,
  active = false,
  onClick,
  disabled,
}: StatCardProps) {
  const content = (
    <>
      <span className="k-grow">
        <span className="cap k-cut" title={label}>
          {label}
        </span>
        <span className="v">
          {loading ? (
            <span className="k-bar" />
          ) : (
            <>
              <span className="k-ltr">{value}</span>
              {unit && <small> {unit}</small>}
            </>
          )}
        </span>
      </span>
      <span className="ic">
        <CardIcon className="i l" />
      </span>
    </>
  )
  const look = { 'data-tone': tone, style: { '--from': StatCardTones[tone] } as CSSProperties }
  if (!onClick) {
    return (
      <div className={active ? 'k-stat on' : 'k-stat'} {...look}>
        {content}
      </div>
    )
  }
  return (
    <button type="button" className="k-stat" {...look} aria-pressed={active} disabled={disabled} onClick={onClick}>
      {content}
    </button>
  )
}
