import { useEffect, useEffectEvent } from 'react'
import { create } from 'zustand'
import type { DraftFields, DraftKind } from './assistantDrafts'
import { conversationScope } from './assistantStore'

type PendingDraft = {
  kind: DraftKind
  fields: DraftFields
  scope: string
  /** Epoch milliseconds. */
  expires: number
}

/** The one draft of the assistant that waits for its form. */
export const PendingDraftStore = create<{ pending: PendingDraft | null }>()(() => ({ pending: null }))

/** Hands a form the assistant's draft for it, once, while the form is ready for one. */
export function usePendingDraft<Kind extends DraftKind>(
  kind: Kind,
  enabled: boolean,
  take: (fields: DraftFields<Kind>) => void,
) {
  const pending = PendingDraftStore((s) => s.pending)
  const handle = useEffectEvent(take)
  useEffect(() => {
    if (!enabled || pending?.kind !== kind) return
    PendingDraftStore.setState({ pending: null })
    if (pending.scope === conversationScope() && Date.now() < pending.expires) {
      handle(pending.fields as DraftFields<Kind>)
    }
  }, [kind, enabled, pending])
}
