import type { DraftFields } from '../../navigation/assistantDrafts'
import { AssistantStore } from '../../navigation/assistantStore'
import { extractRecords, toolWindow } from '../engine/toolRecords'

type Item = NonNullable<DraftFields<'purchase'>['items']>[number]
export type NamedItem = Item & { name: string }

/** The draft's products by name. Only those that a search of this conversation has shown count as known. */
export function resolveProposalProducts(items: Item[]): NamedItem[] {
  const known = AssistantStore.getState()
    .messages.flatMap(({ sources = [] }) => sources)
    .filter(({ name }) => toolWindow(name) === 'products')
    .flatMap(({ data }) => extractRecords(data))
  const seen = new Set<number>()
  return items.map((item) => {
    if (seen.has(item.product_id)) throw new Error('كرر المنتج مرة واحدة فقط واجمع كميته.')
    seen.add(item.product_id)
    const record = known.find(({ id, product_id }) => Number(id ?? product_id) === item.product_id)
    if (typeof record?.name !== 'string') {
      throw new Error('ابحث عن المنتج من المساعد أولاً حتى نتحقق من هويته، أو اختره يدوياً داخل النموذج.')
    }
    return { ...item, name: record.name }
  })
}
