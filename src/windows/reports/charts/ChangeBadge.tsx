import { Minus, TrendingDown, TrendingUp } from 'lucide-react'
import { joinClasses } from '../../../ui/classes'

type ChangeTone = 'good' | 'bad' | 'neutral'

/** How a figure changed, in percent. Whether that is good news is the caller's to say: costs go the other way. */
export function ChangeBadge({ pct, tone }: { pct: number | null; tone: ChangeTone }) {
  if (pct === null) return <span className="k-faint">لا تتوفر مقارنة</span>
  const Mark = pct > 0 ? TrendingUp : pct < 0 ? TrendingDown : Minus
  return (
    <span className={joinClasses('k-change', tone !== 'neutral' && tone)}>
      <Mark className="i" />
      {pct > 0 && '+'}
      {pct.toFixed(1)}%
    </span>
  )
}

/** More is better. */
export const gainTone = (pct: number | null): ChangeTone => (pct === null ? 'neutral' : pct >= 0 ? 'good' : 'bad')
/** Less is better. */
export const costTone = (pct: number | null): ChangeTone => (pct === null ? 'neutral' : pct > 0 ? 'bad' : 'good')
