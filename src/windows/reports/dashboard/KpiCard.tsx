import { Boxes, ChartColumn, Coins, HandCoins, Receipt, Wallet } from 'lucide-react'
import type { ReportSection } from '../../../../shared/reports'
import type { ReportKpi } from '../../../api/kestav/reports'
import { formatNumber } from '../../../format'
import type { Icon } from '../../../ui/icon'
import type { Tone } from '../../../ui/tones'
import { isLong } from '../blocks/SummaryCards'
import { ChangeBadge } from '../charts/ChangeBadge'

const LOOKS: Record<ReportKpi['key'], { icon: Icon; tone: Tone }> = {
  sales: { icon: ChartColumn, tone: 'violet' },
  net_profit: { icon: Coins, tone: 'azure' },
  expenses: { icon: Receipt, tone: 'warning' },
  cash: { icon: Wallet, tone: 'success' },
  receivables: { icon: HandCoins, tone: 'danger' },
  inventory: { icon: Boxes, tone: 'violet' },
}

type KpiCardProps = { kpi: ReportKpi; onOpen: (section: ReportSection) => void }

/** A key figure; a press leads to the section that explains it. */
export function KpiCard({ kpi: { key, label, value, change_pct, tone, section }, onOpen }: KpiCardProps) {
  const look = LOOKS[key]
  return (
    <button
      type="button"
      className="k-fig"
      data-tone={look.tone}
      aria-label={`${label} — فتح التقرير`}
      onClick={() => onOpen(section)}
    >
      <span className="t">
        <look.icon className="i" />
        {label}
      </span>
      <span className={isLong(value) ? 'v long' : 'v'}>
        {value === null ? (
          '—'
        ) : (
          <>
            <bdi dir="ltr">{formatNumber(value)}</bdi> <small>د.ع</small>
          </>
        )}
      </span>
      <span className="d">
        <ChangeBadge pct={change_pct} tone={tone} />
        {change_pct !== null && <span className="k-cut k-hide-narrow">مقارنة بالفترة السابقة</span>}
      </span>
    </button>
  )
}
