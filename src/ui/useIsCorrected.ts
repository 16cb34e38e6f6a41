import { type RefObject, useLayoutEffect, useRef, useState } from 'react'
import { fieldValue } from './fieldValue'

const FIELDS = 'input, select, textarea, [aria-checked="true"], [aria-haspopup="listbox"]'

/** All that a form's fields hold, and the choices that are drawn as buttons. */
const contentOf = (form: Element | null | undefined) =>
  [...(form?.querySelectorAll<HTMLElement>(FIELDS) ?? [])]
    .map((field) => (field instanceof HTMLButtonElement ? field.textContent : fieldValue(field as HTMLInputElement)))
    .join('\n')

/**
 * Whether the dialog's fields hold something else than when the message about the last attempt came: what it says may
 * have been put right.
 */
export function useIsCorrected(message: string | null, isPending: boolean, place: RefObject<HTMLElement | null>) {
  const [isCorrected, setCorrected] = useState(false)
  const refused = useRef<string | null>(null)
  const content = () => contentOf(place.current?.closest('[role="dialog"]'))
  // biome-ignore lint/correctness/useExhaustiveDependencies: once for each message and attempt
  useLayoutEffect(() => {
    refused.current = message === null || isPending ? null : content()
    setCorrected(false)
  }, [message, isPending])
  // With every drawing: the fields are the owner's.
  useLayoutEffect(() => {
    if (refused.current !== null && content() !== refused.current) setCorrected(true)
  })
  return isCorrected
}
