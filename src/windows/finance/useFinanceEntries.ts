import { useEffect, useEffectEvent } from 'react'
import type { FinanceMeta } from '../../api/kestav/finance'
import { useNavigationRequest } from '../../navigation/windowNavigation'
import { toast } from '../../state/toasts'
import { WindowStore } from '../../state/windows'
import { FinanceHandoffStore } from './financeHandoff'
import type { FinanceForm, FinanceRights, FinanceSelection, FinanceTab } from './financeRecords'
import { financeRights } from './financeRecords'

type FinancePlaces = {
  showTab: (tab: FinanceTab) => void
  showPeriod: (dates: { date_from?: string; date_to?: string }) => void
  show: (record: FinanceSelection | null) => void
  openForm: (form: FinanceForm) => void
}

/** What it takes to be led to a tab. */
export const TAB_RIGHTS: Record<FinanceTab, Parameters<FinanceRights>[0]> = {
  vouchers: 'view',
  loans: 'loans',
  journal: 'ledger',
  accounts: 'view',
  control: 'reconcile',
  shifts: 'view',
}
export const FORM_IS_OPEN = 'أكمل النموذج المالي المفتوح أو أغلقه أولاً'

type OpenWork = {
  /** Over the lists. */
  hasOpenForm: boolean
  /** The tab whose own form holds something typed. */
  typedOn: FinanceTab | null
}

/** The ways into the window from outside. Whoever comes waits until it is known what the user may do. */
export function useFinanceEntries(
  meta: FinanceMeta | undefined,
  { hasOpenForm, typedOn }: OpenWork,
  places: FinancePlaces,
) {
  const can = financeRights(meta)

  useNavigationRequest(
    'finance',
    (target, action) => {
      if (action === 'receipt' && !can('create')) {
        toast.error('تحتاج صلاحية إنشاء سند مالي')
        return
      }
      const tab = Object.keys(TAB_RIGHTS).find((id) => id === target.tab) as FinanceTab | undefined
      // A form would go with everything typed into it: these two tabs have no place for one, and their own goes with them.
      const takesFormDown = hasOpenForm && (tab === 'shifts' || tab === 'control')
      const leavesForm = typedOn !== null && ((tab ?? typedOn) !== typedOn || target.entityId !== undefined)
      if (takesFormDown || leavesForm || (action === 'receipt' && (hasOpenForm || typedOn))) {
        toast.info(FORM_IS_OPEN)
        return
      }
      if (action === 'receipt') {
        places.showTab('vouchers')
        places.openForm({ mode: 'voucher', category: 'customer_payment' })
      }
      if (tab && can(TAB_RIGHTS[tab])) places.showTab(tab)
      const { dateFrom, dateTo } = target
      if (dateFrom || dateTo) {
        places.showPeriod({ ...(dateFrom && { date_from: dateFrom }), ...(dateTo && { date_to: dateTo }) })
      }
      if (target.entityId && can('view')) {
        places.showTab('vouchers')
        places.show({ type: 'voucher', id: target.entityId })
      }
    },
    meta !== undefined,
  )

  const active = WindowStore((s) => s.active === 'finance')
  const voucherId = FinanceHandoffStore((s) => s.voucherId)
  const collection = FinanceHandoffStore((s) => s.collection)
  const isReady = active && meta !== undefined && !hasOpenForm && !typedOn

  const apply = useEffectEvent(() => {
    FinanceHandoffStore.getState().clear()
    if (voucherId !== null) {
      if (can('view')) {
        places.showTab('vouchers')
        places.show({ type: 'voucher', id: voucherId })
      } else toast.error('تحتاج صلاحية عرض الحسابات لفتح السند')
    } else if (collection) {
      if (can('create')) {
        places.showTab('vouchers')
        places.show(null)
        places.openForm({ mode: 'voucher', collection })
      } else toast.error('تحتاج صلاحية إنشاء سند مالي للتحصيل')
    }
  })
  useEffect(() => {
    if (isReady && (voucherId !== null || collection)) apply()
  }, [isReady, voucherId, collection])
  // It opens once the form is closed. Of a collection the window says so itself.
  const tellOfWait = useEffectEvent(() => (hasOpenForm || typedOn) && toast.info(FORM_IS_OPEN))
  useEffect(() => {
    if (active && voucherId !== null) tellOfWait()
  }, [active, voucherId])
}
