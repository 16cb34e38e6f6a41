import { useEffect, useEffectEvent } from 'react'
import { create } from 'zustand'
import { SessionStore } from '../state/session'
import { type WindowId, WindowStore } from '../state/windows'
import type { NavigationTarget } from './navigationTarget'
import { canOpenWindow } from './windowAccess'
import type { QuickAction } from './workspacePreferences'
import { WorkspaceStore } from './workspaceStore'

const RECORD_DELAY_MS = 250

type CurrentTarget = { target: NavigationTarget | null; setTarget(target: NavigationTarget): void }

/** Where the active window last said it stands. */
export const CurrentTargetStore = create<CurrentTarget>()((set) => ({
  target: null,
  setTarget: (target) => set({ target }),
}))

/** Hands a window the place that somebody asked it to show, as soon as it is active. */
export function useNavigationRequest(
  id: WindowId,
  handler: (target: NavigationTarget, action?: QuickAction) => void,
  enabled = true,
) {
  const request = WorkspaceStore((s) => s.requests[id])
  const active = WindowStore((s) => s.active === id)
  const handle = useEffectEvent(handler)
  useEffect(() => {
    if (!enabled || !active || !request) return
    const { requests, consume } = WorkspaceStore.getState()
    // A busy window may come to this only after it was asked for the next place, which stays for the next time.
    if (requests[id] === request) consume(id)
    if (canOpenWindow(id, SessionStore.getState().session)) handle(request.target, request.action)
  }, [id, enabled, active, request])
}

/** Keeps the latest place of the active window at once, while it is still waiting for that. */
let keepPlace = () => {}

// Whoever leaves right after a change finds that place again, too. This comes before the next window's visit is noted.
WindowStore.subscribe(({ active }, before) => {
  if (active !== before.active) keepPlace()
})
globalThis.addEventListener?.('pagehide', () => keepPlace())

/** Reports the place that a window shows, and keeps it in the history once it has stopped changing. */
export function useWindowTarget(target: NavigationTarget, enabled = true) {
  const reporting = WindowStore((s) => s.active === target.window) && enabled
  const ready = WorkspaceStore((s) => s.ready)
  const scope = WorkspaceStore((s) => s.scope)
  const text = JSON.stringify(target)
  useEffect(() => {
    if (reporting) CurrentTargetStore.getState().setTarget(JSON.parse(text))
  }, [reporting, text])
  useEffect(() => {
    if (!reporting || !ready) return
    const keep = () => {
      stop()
      const workspace = WorkspaceStore.getState()
      // Another scope has a history of its own.
      if (workspace.scope === scope) workspace.record(JSON.parse(text))
    }
    const timer = setTimeout(keep, RECORD_DELAY_MS)
    const stop = () => {
      clearTimeout(timer)
      if (keepPlace === keep) keepPlace = () => {}
    }
    keepPlace = keep
    return stop
  }, [reporting, ready, scope, text])
}
