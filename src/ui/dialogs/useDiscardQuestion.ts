import { type UnsavedQuestion, useUnsavedQuestion } from './useUnsavedQuestion'

const DISCARD: UnsavedQuestion = {
  message: 'لم تُحفظ تعديلاتك بعد. إغلاق النموذج يلغيها.',
  confirmLabel: 'إغلاق دون حفظ',
}

/** In its place while it is open how the last attempt ended. */
export const MAY_BE_SAVED: UnsavedQuestion = {
  title: 'طلب لم تتأكد نتيجته',
  message: 'ما أرسلته قد يكون نُفِّذ، وإغلاق النموذج لا يلغيه. ما غيّرته بعده لا يُحفظ.',
  confirmLabel: DISCARD.confirmLabel,
}

/** Closing a form in which the user has done something asks first; `question` stands beside the form. */
export function useDiscardQuestion(touched: boolean, onClose: () => void, texts = DISCARD) {
  const { before, dialog } = useUnsavedQuestion(touched)
  return { close: () => before(texts, onClose), question: dialog }
}
