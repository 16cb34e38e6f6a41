import { type RefObject, useEffect, useState } from 'react'
import { LauncherPanel } from './LauncherPanel'

/** The length of the closing animation, which the style sheet runs. */
const LAUNCHER_CLOSE_MS = 150

type LauncherMountProps = { open: boolean; anchor: RefObject<HTMLElement | null>; onClose: () => void }

/** Keeps the launcher while it closes: opened again in that moment, it goes on with its text and its place in the list. */
export function LauncherMount({ open, ...panel }: LauncherMountProps) {
  const [phase, setPhase] = useState<'gone' | 'open' | 'closing'>('gone')
  if (open && phase !== 'open') setPhase('open')
  if (!open && phase === 'open') setPhase('closing')
  useEffect(() => {
    if (phase !== 'closing') return
    const timer = setTimeout(() => setPhase('gone'), LAUNCHER_CLOSE_MS + 30)
    return () => clearTimeout(timer)
  }, [phase])
  return phase === 'gone' ? null : <LauncherPanel closing={phase === 'closing'} {...panel} />
}
