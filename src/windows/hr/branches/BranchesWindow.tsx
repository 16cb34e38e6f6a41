import { useRead } from '../../../ui/lists/useRead'
import './branches.css'
import { useRef, useState } from 'react'
import { branchesMetaQuery } from '../../../navigation/branchesMeta'
import { WindowStore } from '../../../state/windows'
import { useLeaveQuestion } from '../../../ui/dialogs/useLeaveQuestion'
import { TabStrip } from '../../../ui/TabStrip'
import { FailureNote } from '../../../ui/writes/FailureNote'
import { BranchCashTransfers } from './BranchCashTransfers'
import { BranchComparisonReport } from './BranchComparisonReport'
import { type BranchesView, BranchList } from './BranchList'
import { DistributionSessions } from './distribution/DistributionSessions'
import { BranchExpenseReport } from './expenses/BranchExpenseReport'

const TABS = [
  { id: 'branches', label: 'الفروع' },
  { id: 'cash', label: 'التحويلات النقدية' },
  { id: 'expenses', label: 'المصاريف', for: 'manager' },
  { id: 'report', label: 'المقارنة', for: 'reporter' },
  { id: 'distribution', label: 'التوزيع الأولي', for: 'manager' },
] as const
type BranchTab = (typeof TABS)[number]['id']

/** The company's branches, and what moves between them. The server says what a user may do here. */
export function BranchesWindow() {
  const active = WindowStore((s) => s.active === 'branches')
  const { data: meta, error } = useRead({ ...branchesMetaQuery, enabled: active })
  const [chosenTab, setTab] = useState<BranchTab>('branches')
  const [view, setView] = useState<BranchesView>({ archived: false, selectedId: null, form: null })

  const manager = meta?.can_manage ?? false
  const offered = { manager, reporter: manager || (meta?.can_report ?? false) }
  const tabs = TABS.filter((tab) => !('for' in tab) || offered[tab.for])
  const multi = meta?.multi_branch.enabled ?? false
  const tab = multi && tabs.some(({ id }) => id === chosenTab) ? chosenTab : 'branches'
  const frame = useRef<HTMLDivElement>(null)
  const { leave, question } = useLeaveQuestion(frame)

  return (
    <div ref={frame} className="k-frame-body">
      {multi && (
        <TabStrip label="أقسام الفروع" tabs={tabs} value={tab} onChange={(next) => leave(() => setTab(next))} />
      )}
      {!meta && <FailureNote error={error} missing="صلاحياتك على الفروع" className="flex-none" />}
      {tab === 'branches' && (
        <BranchList
          active={active}
          meta={meta}
          view={view}
          onView={(edit) => setView((now) => ({ ...now, ...edit }))}
          onCash={multi ? () => leave(() => setTab('cash')) : undefined}
        />
      )}
      {tab === 'cash' && <BranchCashTransfers active={active} />}
      {tab === 'expenses' && <BranchExpenseReport active={active} />}
      {tab === 'report' && <BranchComparisonReport active={active} />}
      {tab === 'distribution' && <DistributionSessions active={active} />}
      {question}
    </div>
  )
}
