import { draftScopeOf } from '../../api/request'
import { NO_DRAFT, selectorOf, UNSAVED_WORK } from '../../marks'
import { fieldValue } from '../fields/fieldValue'

type Field = HTMLInputElement | HTMLSelectElement | HTMLTextAreaElement
const FIELDS = 'input:not([type="search"], [type="password"], [type="hidden"]), select, textarea'
const NO_DRAFTS = `${selectorOf(NO_DRAFT)}, [role="search"], search`

const UNSAVED = selectorOf(UNSAVED_WORK)

const holdsDraft = (target: EventTarget | null): target is Field =>
  target instanceof Element && target.matches(FIELDS) && !target.closest(NO_DRAFTS) && draftScopeOf(target) !== null

/** What each field held when the user came to it. */
const firstValues = new Map<Field, string>()

/** Its frame and the dialogs over it. */
export const partsOfWindow = (id: string): Element[] => [
  ...document.querySelectorAll(`[data-window="${id}"], [data-overlay="${id}"]`),
]

/** Whether closing these parts of the page would lose something that was entered in them. */
export function holdsUnsavedWork(parts: readonly Element[]): boolean {
  for (const field of firstValues.keys()) if (!field.isConnected) firstValues.delete(field)
  const isInside = (field: Field) => parts.some((part) => part.contains(field))
  return (
    parts.some((part) => part.matches(UNSAVED) || part.querySelector(UNSAVED) !== null) ||
    [...firstValues].some(([field, value]) => fieldValue(field) !== value && isInside(field))
  )
}

/** Keeps account of the changed fields, and tells after each event that may have changed them. Returns the way to stop. */
export function followFields(onChange: () => void): () => void {
  function track({ target }: Event) {
    if (holdsDraft(target) && !firstValues.has(target)) firstValues.set(target, fieldValue(target))
  }
  function forget(event: Event) {
    const saved = (event as CustomEvent<Element | null>).detail
    // Sent from a row or toolbar, a command has the whole window for its scope: it saved none of the fields in there.
    if (saved?.matches('[data-window]')) return
    for (const field of firstValues.keys()) if (saved?.contains(field)) firstValues.delete(field)
    onChange()
  }
  const listeners = new AbortController()
  const { signal } = listeners
  for (const event of ['focusin', 'beforeinput']) document.addEventListener(event, track, { capture: true, signal })
  for (const event of ['input', 'change']) document.addEventListener(event, onChange, { capture: true, signal })
  document.addEventListener('kestav:form-saved', forget, { signal })
  return () => {
    listeners.abort()
    firstValues.clear()
  }
}
