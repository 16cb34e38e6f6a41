import { type RefObject, useLayoutEffect, useRef } from 'react'
import type { MotionPreference } from '../../state/motionPreference'
import { type WindowId, WindowStore } from '../../state/windows'
import { prefersReducedMotion } from '../../ui/reducedMotion'
import { morphTransform, stageRect, windowAnchorRect } from './windowAnchors'

/** Pixels between a window and the edges of its stage. */
const FRAME_INSET = 22
const EXPANDED_INSET = 8
const currentFrameInset = () => (WindowStore.getState().expanded ? EXPANDED_INSET : FRAME_INSET)

/** Milliseconds. */
const WINDOW_MORPH_TIMINGS = {
  open: { transform: 460, opacity: 200, opacityDelay: 0, easing: 'cubic-bezier(0.16, 1, 0.3, 1)' },
  close: { transform: 340, opacity: 220, opacityDelay: 120, easing: 'cubic-bezier(0.45, 0, 0.2, 1)' },
  contentIn: { delay: 140, duration: 260 },
  contentOut: { duration: 120 },
  reduced: 160,
}

type MorphContext = { id: WindowId; stage: HTMLElement | null }

/** The window shrunk onto its button in the top bar. */
function collapsedTransform({ id, stage }: MorphContext): string {
  if (!stage) return 'translate(0px, -40px) scale(0.1, 0.1)'
  const window = stageRect(stage, currentFrameInset())
  const { x, y, scaleX, scaleY } = morphTransform(windowAnchorRect(id, stage, window), window)
  return `translate(${x}px, ${y}px) scale(${scaleX}, ${scaleY})`
}

type Look = { transform: string; opacity: string }
const lookOf = (element: HTMLElement): Look => {
  const { transform, opacity } = getComputedStyle(element)
  return { transform, opacity }
}

type Morph = {
  shell: RefObject<HTMLElement | null>
  content: RefObject<HTMLElement | null>
  open: boolean
  context: MorphContext
  motion: MotionPreference
  onClosed: () => void
}

/** Grows a window out of its button and shrinks it back, from wherever it is when the user changes their mind. */
export function useWindowMorph({ shell, content, open, context, motion, onClosed }: Morph) {
  /** Closed and shrunk; also before the first drawing. */
  const atRest = useRef(true)
  const running = useRef<Animation[]>([])

  // biome-ignore lint/correctness/useExhaustiveDependencies: only opening, closing and the motion setting animate
  useLayoutEffect(() => {
    const layers = shell.current && content.current && { shell: shell.current, content: content.current }
    if (!layers) return
    if (atRest.current) {
      // Anew each time: the button may have moved since.
      Object.assign(layers.shell.style, { transform: collapsedTransform(context), opacity: '0' })
      Object.assign(layers.content.style, { transform: 'translateY(10px)', opacity: '0' })
      if (!open) return
      atRest.current = false
    }
    const from = { shell: lookOf(layers.shell), content: lookOf(layers.content) }
    for (const animation of running.current) animation.cancel()

    const to = {
      shell: { transform: open ? 'none' : collapsedTransform(context), opacity: open ? '1' : '0' },
      content: { transform: open ? 'none' : 'translateY(4px)', opacity: open ? '1' : '0' },
    }
    Object.assign(layers.shell.style, to.shell)
    Object.assign(layers.content.style, to.content)

    // The style sheet holds every transform still then.
    const reduced = prefersReducedMotion(motion)
    const times = open ? WINDOW_MORPH_TIMINGS.open : WINDOW_MORPH_TIMINGS.close
    const { contentIn, contentOut } = WINDOW_MORPH_TIMINGS
    running.current = [
      layers.shell.animate([{ opacity: from.shell.opacity }, { opacity: to.shell.opacity }], {
        duration: reduced ? WINDOW_MORPH_TIMINGS.reduced : times.opacity,
        delay: reduced ? 0 : times.opacityDelay,
        fill: 'backwards',
      }),
      layers.content.animate([from.content, to.content], {
        ...(open ? { ...contentIn, easing: times.easing } : { ...contentOut, easing: 'ease-out' }),
        ...(reduced && { delay: 0 }),
        fill: 'backwards',
      }),
    ]
    if (!reduced) {
      running.current.push(
        layers.shell.animate([{ transform: from.shell.transform }, { transform: to.shell.transform }], {
          duration: times.transform,
          easing: times.easing,
        }),
      )
    }
    Promise.all(running.current.map(({ finished }) => finished)).then(
      () => {
        if (open) return
        atRest.current = true
        onClosed()
      },
      (error) => {
        // Turned round, or the window went away with its stage.
        if (error?.name !== 'AbortError') console.warn('[morph] animation failed', error)
      },
    )
  }, [open, motion])
}
