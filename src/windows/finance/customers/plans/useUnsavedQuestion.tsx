import { type ReactNode, useState } from 'react'
import { ConfirmDialog } from '../../../../ui/ConfirmDialog'

export type UnsavedQuestion = { message: string; confirmLabel: string }

/** Asks before something is done that would lose what was typed. */
export function useUnsavedQuestion(isChanged: boolean) {
  const [asked, setAsked] = useState<(UnsavedQuestion & { proceed: () => void }) | null>(null)
  const dialog: ReactNode = (
    <ConfirmDialog
      open={asked !== null}
      title="تعديلات غير محفوظة"
      message={asked?.message}
      confirmLabel={asked?.confirmLabel ?? ''}
      tone="danger"
      busy={false}
      onConfirm={() => {
        setAsked(null)
        asked?.proceed()
      }}
      onClose={() => setAsked(null)}
    />
  )
  return {
    dialog,
    before: (question: UnsavedQuestion, proceed: () => void) =>
      isChanged ? setAsked({ ...question, proceed }) : proceed(),
  }
}
