import type { RefObject } from 'react'
import { DRAFT_SCOPE, selectorOf } from '../../marks'
import { holdsUnsavedWork } from './changedFields'
import { useUnsavedQuestion } from './useUnsavedQuestion'

const LEAVING = {
  message: 'لم تُحفظ تعديلاتك بعد. الانتقال من هنا يلغيها.',
  confirmLabel: 'متابعة دون حفظ',
}

const FORMS = `form, ${selectorOf(DRAFT_SCOPE)}`

/** The forms in this place that would be lost with it. What is on its way to the server isn't. */
const unsavedForms = (place: Element) =>
  [place, ...place.querySelectorAll(FORMS)].filter(
    (form) => form.matches(FORMS) && !form.querySelector('[aria-busy="true"]'),
  )

/**
 * For a place that shows one tab or record at a time, with forms that go when another one shows: `leave` asks before the
 * step that takes them down. `question` stands beside them.
 */
export function useLeaveQuestion(place: RefObject<HTMLElement | null>) {
  const { before, dialog } = useUnsavedQuestion(
    () => place.current !== null && holdsUnsavedWork(unsavedForms(place.current)),
  )
  return { leave: (step: () => void) => before(LEAVING, step), question: dialog }
}
