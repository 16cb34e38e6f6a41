import { type UnsavedQuestion, useUnsavedQuestion } from './useUnsavedQuestion'

const DISCARD: UnsavedQuestion = {
  message: 'لم تُحفظ تعديلاتك بعد. إغلاق النموذج يلغيها.',
  confirmLabel: 'إغلاق دون حفظ',
}

/** Closing a form in which the user has done something asks first; `question` stands beside the form. */
export function useDiscardQuestion(touched: boolean, onClose: () => void, texts = DISCARD) {
  const { before, dialog } = useUnsavedQuestion(touched)
  return { close: () => before(texts, onClose), question: dialog }
}
