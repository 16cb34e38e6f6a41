import type { DistributionItemInput, DistributionPreview } from '../../../../api/kestav/branches'
import { formatNumber } from '../../../../format'

/** Saved items come back with the fields they were made of, which nobody has checked. */
type DescribedItem = { type: DistributionItemInput['type']; [field: string]: unknown }

/** What an item moves. */
export function describeDistributionItem(item: DescribedItem): string {
  switch (item.type) {
    case 'stock':
      return `مخزون: منتج #${item.product_id} × ${item.quantity} (فرع ${item.from_branch_id} ← ${item.to_branch_id})`
    case 'cash':
      return `نقد: ${formatNumber(Number(item.amount))} (صندوق ${item.from_account_id} ← ${item.to_account_id})`
    case 'staff':
      return `موظف #${item.employee_id} ← فرع ${item.branch_id} (${item.mode === 'move' ? 'نقل' : 'إضافي'})`
    default:
      return item.type satisfies never
  }
}

type PreviewItem = Pick<DistributionPreview['items'][number], 'state' | 'error' | 'verdict' | 'reason'>

/** Where an item stands; `bad` when it did not, or would not, run. */
export function distributionItemState({ state, error, verdict, reason }: PreviewItem): { text: string; bad: boolean } {
  if (state === 'done') return { text: 'تم', bad: false }
  if (state === 'failed') return { text: `فشل: ${error ?? ''}`, bad: true }
  if (verdict === 'blocked') return { text: `محجوب: ${reason}`, bad: true }
  return { text: 'جاهز', bad: false }
}
