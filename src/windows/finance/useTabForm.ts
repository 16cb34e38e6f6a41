import { useRef, useState } from 'react'
import { useDiscardQuestion } from '../../ui/dialogs/useDiscardQuestion'

/**
 * The form of a tab that goes when another tab or record shows: once something is typed into it, whatever would take it
 * down asks first.
 */
export function useTabForm() {
  const [touched, setTouched] = useState(false)
  const next = useRef(() => {})
  const { close, question } = useDiscardQuestion(touched, () => {
    setTouched(false)
    next.current()
  })
  return {
    touched,
    setTouched,
    question,
    leave(step: () => void) {
      next.current = step
      close()
    },
  }
}
export type TabForm = Pick<ReturnType<typeof useTabForm>, 'setTouched' | 'leave'>
