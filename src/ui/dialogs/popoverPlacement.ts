/** Between a popover and its anchor. */
const POPOVER_GAP = 8
/** Between a popover and the window's edges. */
const POPOVER_VIEWPORT_MARGIN = 12
const SMALLEST_HEIGHT = 120

export type PopoverAlign = 'start' | 'end' | 'stretch'
export type PopoverPlacement = {
  above: boolean
  maxHeight: number
  top?: number
  bottom?: number
  left?: number
  right?: number
  width?: number
}
type Measures = {
  anchor: Pick<DOMRect, 'top' | 'bottom' | 'left' | 'right' | 'width'>
  /** The content's full height, and the popover's width as it is now. */
  popover: { width: number; height: number }
  viewport: { width: number; height: number }
  align: PopoverAlign
  /** Asked for by the caller. */
  width?: number
}

/** Where a popover stands, as offsets from the window's edges. */
export function placePopover({ anchor, popover, viewport, align, width }: Measures): PopoverPlacement {
  const roomBelow = viewport.height - anchor.bottom - POPOVER_GAP - POPOVER_VIEWPORT_MARGIN
  const roomAbove = anchor.top - POPOVER_GAP - POPOVER_VIEWPORT_MARGIN
  const above = popover.height > roomBelow && roomAbove > roomBelow
  const vertical = {
    above,
    maxHeight: Math.max(above ? roomAbove : roomBelow, SMALLEST_HEIGHT),
    ...(above ? { bottom: viewport.height - anchor.top + POPOVER_GAP } : { top: anchor.bottom + POPOVER_GAP }),
  }
  if (align === 'stretch') return { ...vertical, left: anchor.left, width: anchor.width }

  const largestOffset = viewport.width - (width ?? popover.width) - POPOVER_VIEWPORT_MARGIN
  const inside = (offset: number) => Math.max(Math.min(offset, largestOffset), POPOVER_VIEWPORT_MARGIN)
  return {
    ...vertical,
    ...(align === 'start' ? { right: inside(viewport.width - anchor.right) } : { left: inside(anchor.left) }),
    ...(width !== undefined && { width: Math.min(width, viewport.width - 2 * POPOVER_VIEWPORT_MARGIN) }),
  }
}
