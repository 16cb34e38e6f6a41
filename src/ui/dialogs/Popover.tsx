import { type ReactNode, type RefObject, useCallback, useLayoutEffect, useRef, useState } from 'react'
import { joinClasses } from '../classes'
import { type KeyAnswer, useKeyLayer } from '../keys/keyLayers'
import { LEAVING, Presence, useLeaving } from '../Presence'
import { tabStops } from './focusable'
import { Overlay } from './Overlay'
import { type PopoverAlign, type PopoverPlacement, placePopover } from './popoverPlacement'
import { usePressOutside } from './pressOutside'

type PopoverContent = {
  onClose: () => void
  /** The control it hangs from; a press there is left to the control. */
  anchor: RefObject<HTMLElement | null>
  label: string
  align?: PopoverAlign
  width?: number
  className?: string
  children: ReactNode
}

/** A panel that floats beside the control that opened it. `onClose` is a request: the owner closes it through `open`. */
export const Popover = ({ open, ...content }: PopoverContent & { open: boolean }) => (
  <Presence open={open}>
    <OpenPopover {...content} />
  </Presence>
)

function OpenPopover({ onClose, anchor, label, align = 'start', width, className, children }: PopoverContent) {
  const panel = useRef<HTMLDivElement>(null)
  const leaving = useLeaving(panel)
  const placement = usePlacement(panel, anchor, align, width)
  usePressOutside(panel, anchor, !leaving, onClose)
  useKeyLayer('popover', !leaving, (event) => {
    if (event.key === 'Escape') {
      onClose()
      return 'taken'
    }
    return event.key === 'Tab' ? tabThroughAnchor(event, panel.current, anchor.current) : 'below'
  })
  useLayoutEffect(() => {
    // The panel goes with whatever has the focus in it; the user goes on from the control that opened it.
    // A chosen entry that was switched off meanwhile has lost it already.
    const { activeElement, body } = document
    const isFree = activeElement === body || panel.current?.contains(activeElement)
    if (leaving && isFree) anchor.current?.focus({ preventScroll: true })
  }, [leaving, anchor])
  const { above, ...position } = placement ?? { above: false, opacity: 0 }
  return (
    <Overlay>
      <div
        ref={panel}
        dir="rtl"
        className={joinClasses('k-popover', above && 'above', leaving && 'leaving', className)}
        style={position}
        {...(leaving ? LEAVING : { role: 'dialog', 'aria-label': label, 'data-popover': '' })}
      >
        {children}
      </div>
    </Overlay>
  )
}

/** The panel stands at the page's end; with Tab it is reached from its anchor, and left to it. */
function tabThroughAnchor(event: KeyboardEvent, panel: HTMLElement | null, anchor: HTMLElement | null): KeyAnswer {
  const focused = document.activeElement
  if (!panel || !anchor || !focused) return 'below'
  const stops = tabStops(panel)
  if (focused === anchor && !event.shiftKey && stops[0]) {
    stops[0].focus()
    return 'taken'
  }
  if (!panel.contains(focused)) return 'below'
  if (focused !== stops.at(event.shiftKey ? 0 : -1)) return 'page'
  anchor.focus()
  return 'taken'
}

function usePlacement(
  panel: RefObject<HTMLElement | null>,
  anchor: RefObject<HTMLElement | null>,
  align: PopoverAlign,
  width: number | undefined,
): PopoverPlacement | null {
  const [placement, setPlacement] = useState<PopoverPlacement | null>(null)
  const place = useCallback(() => {
    // A refreshed list may have dropped the anchor: the panel stays where it was.
    if (!panel.current || !anchor.current?.isConnected) return
    const next = placePopover({
      anchor: anchor.current.getBoundingClientRect(),
      popover: { width: panel.current.offsetWidth, height: panel.current.scrollHeight },
      viewport: { width: window.innerWidth, height: window.innerHeight },
      align,
      width,
    })
    setPlacement((current) => (JSON.stringify(current) === JSON.stringify(next) ? current : next))
  }, [panel, anchor, align, width])
  useLayoutEffect(() => {
    place()
    const size = new ResizeObserver(place)
    if (panel.current) size.observe(panel.current)
    window.addEventListener('resize', place)
    window.addEventListener('scroll', place, { capture: true, passive: true })
    return () => {
      size.disconnect()
      window.removeEventListener('resize', place)
      window.removeEventListener('scroll', place, { capture: true })
    }
  }, [panel, place])
  return placement
}
