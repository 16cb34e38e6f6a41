import type { ReactNode } from 'react'
import type { Icon } from '../shell/icon'
import type { Tone } from './tones'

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
}: StatCardProps) {
  const content = (
    <>
      <span className="k-grow">
        <span className="cap k-cut">{label}</span>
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
  if (!onClick) {
    return (
      <div className={active ? 'k-stat on' : 'k-stat'} data-tone={tone}>
        {content}
      </div>
    )
  }
  return (
    <button type="button" className="k-stat" data-tone={tone} aria-pressed={active} onClick={onClick}>
      {content}
    </button>
  )
}
