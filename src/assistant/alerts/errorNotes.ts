import { AssistantStore, conversationScope } from '../../navigation/assistantStore'
import { WindowRegistry } from '../../navigation/windowRegistry'
import { ToastStore } from '../../state/toasts'
import { type WindowId, WindowStore } from '../../state/windows'
import { isVisible } from '../../ui/dialogs/focusable'
import { pageContext } from '../engine/pageContext'

const KEPT_NOTES = 5
const RECENT_MS = 10 * 60_000
const MAX_MESSAGE = 600

type ErrorNote = {
  message: string
  /** Epoch milliseconds. */
  at: number
  /** Null on the home. */
  window: WindowId | null
  /** Whose error it was. */
  scope: string
}

let notes: ErrorNote[] = []
/** Toasts are numbered: whatever is not above it has been noted. */
let lastSeen = 0

/** Remembers what went wrong, so that the user can ask about it once the message has gone. */
export function watchErrorToasts(): () => void {
  const look = ({ toasts } = ToastStore.getState()) => {
    for (const { id, tone, message } of toasts) {
      if (id <= lastSeen) continue
      lastSeen = id
      if (tone !== 'error') continue
      const { active: window } = WindowStore.getState()
      const note = { message: message.slice(0, MAX_MESSAGE), at: Date.now(), window, scope: conversationScope() }
      notes = [...notes, note].slice(-KEPT_NOTES)
    }
  }
  look()
  return ToastStore.subscribe(look)
}

/** The errors that this window showed the user in the last ten minutes; on the home, those of all windows. */
function recentErrors(window: WindowId | null, now: number): ErrorNote[] {
  const scope = conversationScope()
  return notes.filter(
    (note) => note.scope === scope && now - note.at < RECENT_MS && (!window || !note.window || note.window === window),
  )
}

function explainPrompt(page: string, visible: string[], errors: Omit<ErrorNote, 'scope'>[], now: number): string {
  const earlier = errors
    .slice(-3)
    .reverse()
    .map(({ message, at, window }) => {
      const minutes = Math.max(1, Math.round((now - at) / 60_000))
      return `- إشعار خطأ قبل ${minutes} دقيقة${window ? ` في ${WindowRegistry[window].title}` : ''}: ${message}`
    })
  const lines = [...visible.map((text) => `- ظاهر الآن في الصفحة: ${text}`), ...earlier]
  if (!lines.length) return `اشرح خطوات ${page} والأخطاء الشائعة فيه من الدليل؛ لا يوجد خطأ ظاهر أو مسجل حديثاً.`
  return [
    `اشرح هذه الأخطاء في ${page} واقترح خطوات تحقق عملية. اذكر السبب المؤكد فقط من نص الخطأ والدليل، وإن احتجت رقماً أو حالة فاقرأها بأداة:`,
    ...lines,
  ].join('\n')
}

/** Puts a question about what is on screen into the question box. */
export function explainPage(): void {
  const { active } = WindowStore.getState()
  const alerts = active ? [...document.querySelectorAll(`[data-window="${active}"] [role="alert"]`)] : []
  const visible = alerts
    .filter(isVisible)
    .map((alert) => (alert.textContent ?? '').trim().slice(0, MAX_MESSAGE))
    .filter(Boolean)
    .slice(0, 2)
  const now = Date.now()
  AssistantStore.getState().show(explainPrompt(pageContext().page, visible, recentErrors(active, now), now))
}
