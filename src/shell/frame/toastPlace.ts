type Box = Pick<DOMRect, 'top' | 'bottom' | 'left' | 'right'>

/** Between the toasts and the page's lower edge, in pixels. */
export const TOAST_MARGIN = 16
const GAP = 10

/**
 * How far above the page's lower edge the toasts stand, so that they cover none of the controls that work goes on with:
 * the pager, the buttons of a drawer or of the till.
 */
export function toastBottom(
  controls: readonly Box[],
  toasts: Pick<DOMRect, 'left' | 'right' | 'height'>,
  page: number,
) {
  const below = controls
    .filter(({ left, right }) => left < toasts.right && right > toasts.left)
    .sort((one, other) => other.bottom - one.bottom)
  let bottom = TOAST_MARGIN
  for (const control of below) {
    const [lower, upper] = [page - bottom, page - bottom - toasts.height]
    if (control.top < lower && control.bottom > upper) bottom = page - control.top + GAP
  }
  // In the smallest window there may be no free place.
  return bottom + toasts.height > page ? TOAST_MARGIN : bottom
}
