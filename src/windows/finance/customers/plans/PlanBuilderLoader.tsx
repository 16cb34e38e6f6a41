import { useState } from 'react'
import { customers, type InstalmentPlan } from '../../../../api/kestav/customers'
import { ReadDialog } from '../../../../ui/dialogs/ReadDialog'
import { useRead } from '../../../../ui/lists/useRead'
import { READ_ANEW } from '../queries'
import { PlanBuilder } from './PlanBuilder'
import { debtSource, invoiceSource, type PlanSource, type PlanTarget, planSource } from './planSource'
import { useReload } from './useReload'

async function readSource(customerId: number, target: PlanTarget): Promise<PlanSource> {
  switch (target.kind) {
    case 'debt':
      return debtSource(await customers.debtDraft(customerId))
    case 'invoice':
      return invoiceSource(await customers.planDraft(customerId, target.id))
    default:
      return planSource(await customers.schedule(customerId, target.id))
  }
}

type PlanBuilderLoaderProps = {
  customerId: number
  target: PlanTarget
  onClose: () => void
  onSaved: (plan: InstalmentPlan) => void
}

export function PlanBuilderLoader({ customerId, target, ...builder }: PlanBuilderLoaderProps) {
  const read = useRead({
    queryKey: ['customers', 'plan-builder', customerId, target],
    queryFn: () => readSource(customerId, target),
    refetchOnWindowFocus: false,
    ...READ_ANEW,
    placeholderData: undefined,
  })
  /** Counts the builders; 0 until the source has been read. What an earlier dialog has read may be out of date. */
  const [opening, setOpening] = useState(0)
  if (opening === 0 && read.isSuccess && !read.isFetching) setOpening(1)
  const { reload, isReloading } = useReload(read, () => setOpening((count) => count + 1))
  if (opening === 0 || !read.data) {
    return <ReadDialog title="تقسيم الأقساط" text="جارٍ مراجعة مصدر الدين…" read={read} onClose={builder.onClose} />
  }
  return (
    <PlanBuilder
      key={opening}
      {...{ customerId, target, isReloading }}
      {...builder}
      source={read.data}
      onReload={() => void reload()}
    />
  )
}
