import { type DraftFields, type DraftKind, validateDraft } from '../../navigation/assistantDrafts'
import { AssistantStore, conversationScope, type Proposal } from '../../navigation/assistantStore'
import { navigateTo, runQuickAction } from '../../navigation/navigateTo'
import { canRunQuickAction } from '../../navigation/quickActions'
import { canOpenWindow } from '../../navigation/windowAccess'
import { WindowRegistry } from '../../navigation/windowRegistry'
import { SessionStore } from '../../state/session'
import { toast } from '../../state/toasts'
import type { WindowId } from '../../state/windows'
import { PurchaseDraftStore } from '../../windows/purchases/purchaseDraftStore'
import { isDialogLeftIn, isOtherDialogOpen } from '../engine/handOffChecks'
import { fillCart } from './fillCart'
import { fillPurchase } from './fillPurchase'
import { handOffDraft } from './handOffDraft'
import { resolveProposalProducts } from './proposalProducts'
import { wholeFields } from './wholeFields'

type HandOff<Kind extends DraftKind> = {
  window: WindowId
  /** Opens a form through a quick action, with that action's rights. */
  isQuickAction?: true
  /** `recheck` throws when the account or the page has changed meanwhile. */
  run: (fields: DraftFields<Kind>, recheck: () => void) => void | Promise<void>
}

const quickForm = <Kind extends 'product' | 'customer' | 'expense' | 'receipt'>(
  kind: Kind,
  window: WindowId,
): HandOff<Kind> => ({
  window,
  isQuickAction: true,
  run(fields) {
    handOffDraft(kind, fields)
    runQuickAction(kind)
  },
})

const HAND_OFFS: { [Kind in DraftKind]: HandOff<Kind> } = {
  product: quickForm('product', 'products'),
  customer: quickForm('customer', 'customers'),
  expense: quickForm('expense', 'expenses'),
  receipt: quickForm('receipt', 'finance'),
  supplier: {
    window: 'suppliers',
    run(fields) {
      handOffDraft('supplier', fields)
      navigateTo({ window: 'suppliers' })
    },
  },
  supplier_payment: {
    window: 'suppliers',
    run(fields) {
      handOffDraft('supplier_payment', fields, 20_000)
      navigateTo({ window: 'suppliers' })
    },
  },
  transfer: {
    window: 'products',
    run({ items, note = '' }) {
      handOffDraft('transfer', { items: resolveProposalProducts(items), note }, 25_000)
      navigateTo({ window: 'products', tab: 'operations' })
    },
  },
  return: {
    window: 'orders',
    run({ order_id }) {
      navigateTo({ window: 'orders', entityId: order_id })
      toast.info('راجع تفاصيل الطلب، ثم اضغط «إرجاع الطلب» واختر فرع الاستلام بنفسك.')
    },
  },
  sale: {
    window: 'pos',
    async run(fields, recheck) {
      await fillCart(fields, recheck)
      navigateTo({ window: 'pos' })
    },
  },
  purchase: {
    window: 'purchases',
    async run(fields, recheck) {
      await fillPurchase(fields, recheck)
      navigateTo({ window: 'purchases' })
      PurchaseDraftStore.getState().setOpen(true)
    },
  },
}

type Prepared = Extract<Proposal, { kind: 'prepare' }>

/** Checks a draft against the page as it is now and hands it to its form, where the user completes and saves it. */
export async function applyProposal({ action, fields }: Prepared): Promise<void> {
  const whole = wholeFields(validateDraft(action, fields))
  const scope = conversationScope()
  const { window, isQuickAction, run } = HAND_OFFS[action] as HandOff<DraftKind>
  function recheck() {
    if (scope !== conversationScope()) throw new Error('تغيّر الحساب أو الفرع؛ أعد تجهيز المقترح.')
    if (isOtherDialogOpen()) throw new Error('أكمل النموذج المفتوح أو أغلقه أولاً حتى تبقى تعديلاتك محفوظة.')
    if (isDialogLeftIn(window)) {
      const { title } = WindowRegistry[window]
      throw new Error(`أكمل النموذج المفتوح في «${title}» أو أغلقه أولاً حتى تبقى تعديلاتك محفوظة.`)
    }
  }
  recheck()
  if (isQuickAction && !canRunQuickAction(action as 'product')) throw new Error('لا تملك صلاحية فتح هذا النموذج')
  if (!canOpenWindow(window, SessionStore.getState().session)) throw new Error('لا تملك صلاحية هذا القسم')
  await run(whole, recheck)
  AssistantStore.getState().close()
}
