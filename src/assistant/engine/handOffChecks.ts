import { CartStore } from '../../state/cart'
import type { WindowId } from '../../state/windows'
import { isVisible } from '../../ui/dialogs/focusable'

const OVERLAYS = ':is([role="dialog"], [role="alertdialog"], [role="complementary"])'

/** Forms, drawers and questions. The frames of the windows and the assistant's own panel don't count. */
const openDialogs = () => [...document.querySelectorAll(`${OVERLAYS}:not([data-window], .kestav-assistant-panel)`)]

/** Whether one is on screen. */
export const isOtherDialogOpen = (): boolean => openDialogs().some(isVisible)

/** Whether one was left open in this window, which may be closed. */
export const isDialogLeftIn = (window: WindowId): boolean =>
  openDialogs().some((element) => element.closest(`[data-window="${window}"], [data-overlay="${window}"]`))

/** A cart with a submission token may be a sale whose answer was lost. */
export function isCartEmpty(): boolean {
  const { lines, customer, editingOrderId, discountValue, submissionToken } = CartStore.getState()
  return !lines.length && !customer && !editingOrderId && !discountValue && !submissionToken
}
