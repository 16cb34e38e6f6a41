import { CalendarClock, FileSpreadsheet, History, Percent } from 'lucide-react'
import { useRef, useState } from 'react'
import { WindowStore } from '../../../state/windows'
import { useLeaveQuestion } from '../../../ui/dialogs/useLeaveQuestion'
import { TabStrip } from '../../../ui/TabStrip'
import { BulkPriceUpdate } from './pricing/BulkPriceUpdate'
import { MarginRules } from './pricing/MarginRules'
import { PriceHistory } from './pricing/PriceHistory'
import { PromotionsTab } from './pricing/PromotionsTab'

const TABS = [
  { id: 'rules', label: 'قواعد الهامش', icon: Percent },
  { id: 'bulk', label: 'تحديث جماعي', icon: FileSpreadsheet },
  { id: 'promotions', label: 'العروض', icon: CalendarClock },
  { id: 'history', label: 'سجل الأسعار', icon: History },
] as const
type PricingTab = (typeof TABS)[number]['id']

/** What products sell for, and how that follows from their costs. */
export function PricingWindow() {
  const active = WindowStore((s) => s.active === 'pricing')
  const [tab, setTab] = useState<PricingTab>('rules')
  const frame = useRef<HTMLDivElement>(null)
  const { leave, question } = useLeaveQuestion(frame)
  return (
    <div ref={frame} className="k-frame-body">
      <p className="k-soft">
        يغيّر أسعار البيع فقط. لا يمس كلفة الشراء المسجلة ولا قيمة المخزون ولا الفواتير السابقة، وكل تغيير يُسجَّل.
      </p>
      <TabStrip label="أقسام التسعير" tabs={TABS} value={tab} onChange={(next) => leave(() => setTab(next))} />
      {question}
      {tab === 'rules' && <MarginRules enabled={active} />}
      {tab === 'bulk' && <BulkPriceUpdate />}
      {tab === 'promotions' && <PromotionsTab enabled={active} />}
      {tab === 'history' && <PriceHistory enabled={active} />}
    </div>
  )
}
