import { type RefObject, useEffect, useState } from 'react'
import { KEEP_CLEAR, selectorOf } from '../../marks'
import type { Guide, GuideStep } from '../../navigation/guide'
import { TOAST_MARGIN, toastBottom } from '../../shell/frame/toastPlace'
import { isVisible } from '../../ui/dialogs/focusable'
import { findTrainingTarget } from './trainingTarget'

const LOOK_EVERY_MS = 350
/** Between the card and what stands beside it. */
const MARGIN = 12
const MIN_ROOM = 220
/** Forms and drawers, modal or not. */
const FORMS = '[role="dialog"]:not([data-window], [data-popover]), [role="complementary"]:not(.kestav-assistant-panel)'
/** What is filled in and pressed in a form that lies over the window. */
const FORM_PARTS = '[role="dialog"][aria-modal="true"] :is(.k-field, footer button)'

type Box = Pick<DOMRect, 'left' | 'top' | 'width' | 'height'>

/** In the order in which the card takes them; the page runs from right to left. */
const CORNERS = ['bottom-start', 'bottom-end', 'top-start', 'top-end'] as const
type CardCorner = (typeof CORNERS)[number]
/** As the style sheet has them. */
const CORNER_MARGINS = { side: 16, top: 64, bottom: 24 }

/**
 * Where the step's element stands now: forms open, scroll and close while the guide runs. `room` is the width left
 * beside a form or drawer, where the card fits there or would cover it in its own corner; `corner` is where it covers
 * neither what it points at nor the fields and buttons of a form; `bottom` lifts it over the till's pay button and the like.
 */
export function useStepPlace(card: RefObject<HTMLElement | null>, guide: Guide, step: GuideStep, isActive: boolean) {
  const [target, setTarget] = useState<Box | null>(null)
  const [room, setRoom] = useState<number | null>(null)
  const [corner, setCorner] = useState<CardCorner>('bottom-start')
  const [bottom, setBottom] = useState<number>()
  useEffect(() => {
    let led: Element | undefined
    function look() {
      const element = isActive ? findTrainingTarget(guide, step) : undefined
      // Once: from there on the user scrolls as he likes.
      if (element && element !== led && !isInSight(element)) element.scrollIntoView({ block: 'center' })
      led = element
      const found = element && isInSight(element) ? element.getBoundingClientRect() : null
      setTarget((known) => (isSamePlace(known, found) ? known : found))
      const places = [...document.querySelectorAll(FORMS)].filter(isVisible).map((form) => form.getBoundingClientRect())
      const beside = places.filter(
        ({ left, right, width }) => left > innerWidth - right + width / 4 || left >= MIN_ROOM + 2 * MARGIN,
      )
      setRoom(beside.length ? Math.max(MIN_ROOM, Math.min(...beside.map(({ left }) => left)) - 2 * MARGIN) : null)
      const kept = [found && element?.closest('.k-field'), ...document.querySelectorAll(FORM_PARTS)].flatMap((part) =>
        part && isInSight(part) ? [part.getBoundingClientRect()] : [],
      )
      if (card.current) setCorner(freeCorner(card.current.getBoundingClientRect(), found ? [found, ...kept] : kept))
      setBottom(card.current ? bottomOf(card.current) : undefined)
    }
    look()
    const timer = setInterval(look, LOOK_EVERY_MS)
    window.addEventListener('resize', look)
    return () => {
      clearInterval(timer)
      window.removeEventListener('resize', look)
    }
  }, [card, guide, step, isActive])
  return { target, room, corner, bottom }
}

/** The first corner in which a card of this size covers none of these places, or else the least of them. */
function freeCorner({ width, height }: Pick<DOMRect, 'width' | 'height'>, kept: readonly Box[]): CardCorner {
  const { side, top, bottom } = CORNER_MARGINS
  const covered = (corner: CardCorner) => {
    const left = corner.endsWith('start') ? innerWidth - side - width : side
    const upper = corner.startsWith('top') ? top : innerHeight - bottom - height
    return kept.reduce((sum, box) => {
      const across = Math.min(left + width, box.left + box.width) - Math.max(left, box.left)
      const down = Math.min(upper + height, box.top + box.height) - Math.max(upper, box.top)
      return sum + Math.max(0, across) * Math.max(0, down)
    }, 0)
  }
  return CORNERS.reduce((best, corner) => (covered(corner) < covered(best) ? corner : best))
}

/** Undefined where the card covers no control that work goes on with. */
function bottomOf(card: HTMLElement): number | undefined {
  const controls = [...document.querySelectorAll(selectorOf(KEEP_CLEAR))].filter(
    (control) => control !== card && isVisible(control) && isInSight(control),
  )
  const boxes = controls.map((control) => control.getBoundingClientRect())
  const bottom = toastBottom(boxes, card.getBoundingClientRect(), innerHeight)
  return bottom === TOAST_MARGIN ? undefined : bottom
}

/** Neither scrolled away nor under a form that has opened meanwhile. The card itself hides nothing. */
function isInSight(element: Element): boolean {
  const { left, top, width, height } = element.getBoundingClientRect()
  if (!width || !height) return false
  const [upper] = document
    .elementsFromPoint(left + width / 2, top + height / 2)
    .filter((found) => !found.closest('.kestav-training-layer'))
  return upper !== undefined && (element.contains(upper) || upper.contains(element))
}

const isSamePlace = (one: Box | null, other: Box | null) =>
  one === other ||
  (one !== null &&
    other !== null &&
    (['left', 'top', 'width', 'height'] as const).every((side) => one[side] === other[side]))
