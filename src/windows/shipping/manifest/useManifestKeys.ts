import type { KeyboardEvent, RefObject } from 'react'
import type { ShipmentClass } from '../../../api/kestav/shipping'
import { isTextField } from '../../../ui/fields/editable'
import { CLASSIFICATION_HOTKEYS } from '../shipmentClasses'

type ManifestKeys = {
  /** Whether a row stands under the cursor. */
  hasRow: boolean
  onSave: () => void
  onClass: (name: ShipmentClass) => void
  onDetails: () => void
  onMove: (step: 1 | -1) => void
  onMark: () => void
}

/** For the whole editor. Keys pressed in a dialog above it come by, too, and are not its own. */
export function handleManifestKeys(
  event: KeyboardEvent<HTMLElement>,
  editor: RefObject<HTMLElement | null>,
  { hasRow, onSave, onClass, onDetails, onMove, onMark }: ManifestKeys,
) {
  const target = event.target as Element
  if (event.nativeEvent.isComposing || !editor.current?.contains(target)) return
  if ((event.ctrlKey || event.metaKey) && !event.altKey) {
    // By its place on the keyboard as well: the Arabic layout has "س" there.
    if (event.key.toLowerCase() !== 's' && event.code !== 'KeyS') return
    event.preventDefault()
    return onSave()
  }
  if (event.altKey || event.ctrlKey || event.metaKey || !hasRow) return
  const name = CLASSIFICATION_HOTKEYS[event.key]
  // A key held a little too long would classify the next orders as well.
  const once = (act: () => void) => event.repeat || act()
  if (name) once(() => onClass(name))
  else if (event.key === 'F5') once(onDetails)
  else if (isTextField(target) || target.closest('[data-own-keys]')) return
  // Space presses a button, unless it is one of a row.
  else if (event.key === ' ' && target.closest('button') && !target.closest('tbody')) return
  else if (event.key === 'ArrowDown') onMove(1)
  else if (event.key === 'ArrowUp') onMove(-1)
  else if (event.key === ' ') once(onMark)
  else return
  event.preventDefault()
}
