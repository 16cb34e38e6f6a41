import { useState } from 'react'
import { ConfirmDialog } from './ConfirmDialog'

const DISCARD = {
  title: 'تعديلات غير محفوظة',
  message: 'لم تُحفظ تعديلاتك بعد. إغلاق النموذج يلغيها.',
  confirmLabel: 'إغلاق دون حفظ',
}

/** Closing a form in which the user has done something asks first; `question` stands beside the form. */
export function useDiscardQuestion(touched: boolean, onClose: () => void, texts = DISCARD) {
  const [asks, setAsks] = useState(false)
  return {
    close: () => (touched ? setAsks(true) : onClose()),
    question: (
      <ConfirmDialog
        {...texts}
        open={asks}
        tone="danger"
        busy={false}
        onConfirm={() => {
          setAsks(false)
          onClose()
        }}
        onClose={() => setAsks(false)}
      />
    ),
  }
}
