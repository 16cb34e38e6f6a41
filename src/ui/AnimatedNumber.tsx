import { useEffect, useRef, useState } from 'react'
import { formatNumber } from '../format'
import { MotionPreferenceStore } from '../state/motionPreference'
import { prefersReducedMotion } from './reducedMotion'

const ANIMATED_NUMBER_MS = 320

/** A number that counts, in whole steps, from the one shown before to a new one. */
export function AnimatedNumber({ value, className }: { value: number; className?: string }) {
  const motion = MotionPreferenceStore((state) => state.motion)
  const [shown, setShown] = useState(value)
  const latest = useRef(value)
  useEffect(() => {
    const show = (number: number) => {
      latest.current = number
      setShown(number)
    }
    const from = latest.current
    if (from === value || prefersReducedMotion(motion)) return show(value)
    const start = performance.now()
    let frame = requestAnimationFrame(function count(now) {
      const part = Math.min(Math.max((now - start) / ANIMATED_NUMBER_MS, 0), 1)
      show(part < 1 ? Math.round(from + (value - from) * (1 - (1 - part) ** 3)) : value)
      if (part < 1) frame = requestAnimationFrame(count)
    })
    return () => cancelAnimationFrame(frame)
  }, [value, motion])
  return <span className={className}>{formatNumber(shown)}</span>
}
