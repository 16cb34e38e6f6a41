import {
  ArrowDownToLine,
  ArrowUpFromLine,
  CalendarClock,
  ChartLine,
  CircleAlert,
  HandCoins,
  Hourglass,
  Landmark,
  PiggyBank,
  Scale,
  TrendingDown,
  TrendingUp,
  Vault,
  Wallet,
} from 'lucide-react'
import type { TreasuryAccount, TrialBalance } from '../../api/kestav/finance'
import { formatNumber } from '../../format'
import type { Icon } from '../../ui/icon'
import { StatCard } from '../../ui/StatCard'
import type { Tone } from '../../ui/tones'

type Tile = [label: string, value: number | string | undefined, icon: Icon, tone: Tone, unit?: string]

const MONEY = 'د.ع'

const Tiles = ({ tiles, loading }: { tiles: Tile[]; loading: boolean }) => (
  <div className="k-four k-stats">
    {tiles.map(([label, value = 0, icon, tone, unit]) => (
      <StatCard
        key={label}
        {...{ label, icon, tone, unit, loading }}
        value={typeof value === 'number' ? formatNumber(value) : value}
      />
    ))}
  </div>
)

/** Figures by their names; absent until loaded. */
type Stats = Record<string, number> | undefined

export const VoucherTiles = ({ stats, loading }: { stats: Stats; loading: boolean }) => (
  <Tiles
    loading={loading}
    tiles={[
      ['المقبوضات', stats?.received, ArrowDownToLine, 'success', MONEY],
      ['المدفوعات', stats?.paid, ArrowUpFromLine, 'danger', MONEY],
      ['صافي الحركة النقدية', stats?.cash_flow, ChartLine, 'violet', MONEY],
      ['بانتظار الاعتماد', stats?.pending, Hourglass, 'warning', 'سند'],
    ]}
  />
)

export const LoanTiles = ({ stats, loading }: { stats: Stats; loading: boolean }) => (
  <Tiles
    loading={loading}
    tiles={[
      ['أصل القروض الفعالة', stats?.principal, HandCoins, 'azure', MONEY],
      ['أصل القروض المتبقي', stats?.remaining, PiggyBank, 'violet', MONEY],
      ['أقساط هذا الشهر', stats?.monthly_due, CalendarClock, 'warning', MONEY],
      ['أقساط متأخرة', stats?.overdue, CircleAlert, 'danger', MONEY],
    ]}
  />
)

export function AccountTiles({ accounts, loading }: { accounts: TreasuryAccount[]; loading: boolean }) {
  const count = (type: string) => accounts.filter((account) => account.type === type).length
  return (
    <Tiles
      loading={loading}
      tiles={[
        ['مجموع النقد', accounts.reduce((sum, { balance }) => sum + balance, 0), Wallet, 'success', MONEY],
        ['الصناديق', count('cash'), Vault, 'violet'],
        ['المصارف', count('bank'), Landmark, 'azure'],
        ['المحافظ', count('wallet'), PiggyBank, 'warning'],
      ]}
    />
  )
}

export const JournalTiles = ({ trial, loading }: { trial: TrialBalance | undefined; loading: boolean }) => (
  <Tiles
    loading={loading}
    tiles={[
      ['الإيرادات', trial?.revenue, TrendingUp, 'success', MONEY],
      ['المصاريف', trial?.expenses, TrendingDown, 'danger', MONEY],
      ['صافي الربح', trial?.profit, ChartLine, 'violet', MONEY],
      ['توازن القيود', trial?.balanced ? 'متوازن' : '—', Scale, 'azure'],
    ]}
  />
)
