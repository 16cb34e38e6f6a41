import type { WindowId } from '../../state/windows'

type Rect = { left: number; top: number; width: number; height: number }

const anchors = new Map<WindowId, HTMLElement>()

/** Names the place in the top bar that a window grows out of and shrinks back into. */
export function registerWindowAnchor(id: WindowId, element: HTMLElement | null) {
  if (element) anchors.set(id, element)
  else anchors.delete(id)
}

export const windowAnchor = (id: WindowId) => anchors.get(id)

/** The rectangle of a window in its stage. */
export function stageRect(stage: { clientWidth: number; clientHeight: number }, inset: number): Rect {
  return {
    left: inset,
    top: inset,
    width: Math.max(1, stage.clientWidth - 2 * inset),
    height: Math.max(1, stage.clientHeight - 2 * inset),
  }
}

/** Stands in for an anchor that is not on screen: a box just above the window. */
function fallbackAnchorRect(window: Rect): Rect {
  return { left: window.left + window.width / 2 - 60, top: window.top - 56, width: 120, height: 56 }
}

export function windowAnchorRect(id: WindowId, stage: HTMLElement, window: Rect): Rect {
  const anchor = windowAnchor(id)
  const box = anchor?.isConnected ? anchor.getBoundingClientRect() : null
  if (!box?.width || !box.height) return fallbackAnchorRect(window)
  const origin = stage.getBoundingClientRect()
  return { left: box.left - origin.left, top: box.top - origin.top, width: box.width, height: box.height }
}

/** What turns the window's rectangle into the anchor's when scaled round the window's centre. */
export function morphTransform(anchor: Rect, window: Rect, radius = 16) {
  const scaleX = Math.max(0.02, anchor.width / Math.max(1, window.width))
  const scaleY = Math.max(0.02, anchor.height / Math.max(1, window.height))
  return {
    x: anchor.left + anchor.width / 2 - (window.left + window.width / 2),
    y: anchor.top + anchor.height / 2 - (window.top + window.height / 2),
    scaleX,
    scaleY,
    radius: `${rounded(radius / scaleX)}px / ${rounded(radius / scaleY)}px`,
  }
}

const rounded = (value: number) => Math.round(value * 100) / 100
