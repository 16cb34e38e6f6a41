import { useState } from 'react'
import type { InstalmentPlan } from '../../../../api/kestav/customers'
import { ReadDialog } from '../../../../ui/dialogs/ReadDialog'
import { useRead } from '../../../../ui/lists/useRead'
import { planQuery } from '../queries'
import { PlanBuilderLoader } from './PlanBuilderLoader'
import { ScheduleEditor } from './ScheduleEditor'
import { useReload } from './useReload'

type ScheduleEditorLoaderProps = { customerId: number; planId: number; onClose: () => void }

export function ScheduleEditorLoader({ customerId, planId, onClose }: ScheduleEditorLoaderProps) {
  const read = useRead(planQuery(customerId, planId))
  /**
   * What the editor works on. A newer plan that is read in the background must not slip under the rows typed for this
   * one: its revision would let them overwrite a payment.
   */
  const [opened, setOpened] = useState<{ plan: InstalmentPlan; opening: number } | null>(null)
  const [isDividing, setDividing] = useState(false)
  const open = (plan: InstalmentPlan) => setOpened((last) => ({ plan, opening: (last?.opening ?? 0) + 1 }))
  if (!opened && read.isSuccess && !read.isFetching) open(read.data)
  const { reload, isReloading } = useReload(read, open)
  if (!opened) {
    return <ReadDialog title={`جدولة الأقساط #${planId}`} text="جارٍ تحميل الجدول…" read={read} onClose={onClose} />
  }
  if (isDividing) {
    return (
      <PlanBuilderLoader
        customerId={customerId}
        target={{ kind: 'plan', id: planId }}
        onClose={() => {
          // Somebody else may have changed the plan meanwhile.
          open(read.data ?? opened.plan)
          setDividing(false)
        }}
        onSaved={(plan) => {
          open(plan)
          setDividing(false)
        }}
      />
    )
  }
  return (
    <ScheduleEditor
      key={opened.opening}
      loaded={opened.plan}
      isReloading={isReloading}
      onReload={() => void reload()}
      onDivide={(plan) => {
        open(plan)
        setDividing(true)
      }}
      onClose={onClose}
    />
  )
}
