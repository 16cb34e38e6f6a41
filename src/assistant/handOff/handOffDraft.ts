import type { DraftFields, DraftKind } from '../../navigation/assistantDrafts'
import { conversationScope } from '../../navigation/assistantStore'
import { PendingDraftStore } from '../../navigation/pendingDraft'
import { toast } from '../../state/toasts'

/** Lays a draft out for its form, which takes it when it opens. */
export function handOffDraft(kind: DraftKind, fields: DraftFields, limitMs = 10_000): void {
  const pending = { kind, fields, scope: conversationScope(), expires: Date.now() + limitMs }
  PendingDraftStore.setState({ pending })
  setTimeout(() => {
    if (PendingDraftStore.getState().pending !== pending) return
    PendingDraftStore.setState({ pending: null })
    toast.info(
      'لم تكتمل تعبئة المقترح خلال المهلة. راجع النموذج الأصلي أو اطلب تجهيز المقترح مرة ثانية؛ لم يتم حفظ أي عملية.',
    )
  }, limitMs)
}
