import { AssistantStore, conversationScope } from '../../navigation/assistantStore'
import type { Guide } from '../../navigation/guide'
import { navigateTo } from '../../navigation/navigateTo'
import { canOpenWindow } from '../../navigation/windowAccess'
import { SessionStore } from '../../state/session'
import { toast } from '../../state/toasts'
import { GuideLibrary } from './guideLibrary'

const MAX_STEP = 12

/** By guide, the step at which the user goes on. */
type TrainingProgress = Partial<Record<string, number>>

const storageKey = () => `kestav:training:v1:${conversationScope()}`

export function loadTrainingProgress(): TrainingProgress {
  try {
    const saved: unknown = JSON.parse(localStorage.getItem(storageKey()) ?? '{}')
    return Object.fromEntries(
      Object.entries(saved ?? {}).filter(
        ([id, step]) =>
          GuideLibrary.some((guide) => guide.id === id) && Number.isInteger(step) && step >= 0 && step <= MAX_STEP,
      ),
    )
  } catch {
    return {}
  }
}

export function saveTrainingProgress(id: string, step: number): void {
  try {
    localStorage.setItem(storageKey(), JSON.stringify({ ...loadTrainingProgress(), [id]: step }))
  } catch {
    toast.info('التقدم متاح في الجلسة الحالية؛ تعذر حفظه على الجهاز')
  }
}

/** Walks the user through a guide in the real window, from where he left off. */
export function startTraining({ id, window, steps }: Guide): void {
  if (!canOpenWindow(window, SessionStore.getState().session)) {
    toast.error('الدليل يحتاج صلاحية فتح القسم')
    return
  }
  const step = Math.max(0, Math.min(loadTrainingProgress()[id] ?? 0, steps.length - 1))
  navigateTo({ window })
  AssistantStore.setState({ training: { id, step }, open: false })
}
