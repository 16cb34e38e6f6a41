import { desktopBridge, isDesktop } from '../api/bridge'
import { AssistantStore, conversationScope } from '../navigation/assistantStore'
import { PendingDraftStore } from '../navigation/pendingDraft'
import { toast } from '../state/toasts'
import { cancelAssistant } from './engine/askAssistant'

const { getState: state, setState: show } = AssistantStore

/** Raised by every reading of the saved conversation and by its deletion: an older reading no longer counts. */
let attempt = 0

/** Another account, branch or set of rights begins anew: nothing of the previous one stays. */
export function beginConversation(scope: string): void {
  attempt += 1
  void cancelAssistant()
  PendingDraftStore.setState({ pending: null })
  state().reset(scope)
}

/** Shows the conversation that this device keeps for the account, unless a new one has begun meanwhile. */
export async function restoreConversation(): Promise<void> {
  attempt += 1
  const number = attempt
  const scope = conversationScope()
  const isCurrent = () => number === attempt && scope === conversationScope()
  try {
    const { scope: vaultScope, rows } = await desktopBridge().assistant.historyLoad()
    if (!isCurrent()) return
    show(({ messages }) => ({
      vaultScope,
      ...(!messages.length && {
        messages: rows.map((row) => ({ ...row, id: crypto.randomUUID(), restored: true as const })),
      }),
    }))
  } catch {
    if (isCurrent()) show({ error: 'تعذر فتح المحادثة المشفرة؛ تقدر تكمل بمحادثة الجلسة الحالية.' })
  }
}

/** Empties the conversation here and on this device. */
export async function clearConversation(): Promise<void> {
  attempt += 1
  const scope = conversationScope()
  const { vaultScope, settings } = state()
  show({ messages: [], error: '' })
  if (!isDesktop()) return
  const { historyLoad, historySave } = desktopBridge().assistant
  try {
    const expectedScope = vaultScope || (await historyLoad()).scope
    if (scope !== conversationScope()) return
    // The reading that would have told it has just been overtaken; without it nothing more would be kept.
    if (settings.remember) show({ vaultScope: expectedScope })
    await historySave({ expectedScope, rows: [] })
  } catch {
    if (scope === conversationScope()) {
      toast.error('مُسحت الجلسة، لكن تعذر حذف النسخة المحلية. أعد المحاولة عند اتصال الخادم.')
    }
  }
}

const WARM_FOR_MS = 5 * 60_000
let lastWarmUp = { at: 0, model: '' }

/** Has the runtime load the model while the user is still typing. */
export function warmModel(model: string): void {
  if (!isDesktop() || (lastWarmUp.model === model && Date.now() - lastWarmUp.at < WARM_FOR_MS)) return
  lastWarmUp = { at: Date.now(), model }
  // The question itself will say what is wrong.
  desktopBridge()
    .assistant.warm()
    .catch(() => {})
}
