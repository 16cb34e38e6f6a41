import { IsRestoringProvider, useQuery } from '@tanstack/react-query'
import { useEffect, useRef, useState } from 'react'
import { SessionStore } from '../state/session'
import { joinClasses } from '../ui/classes'
import { AppFrame } from './AppFrame'
import { configQuery } from './desktopConfig'
import { LoginScreen } from './LoginScreen'
import { useCartOwner } from './useCartOwner'
import { useConnectionWatcher } from './useConnectionWatcher'
import { useExitProtection } from './useExitProtection'
import { useOfflineStatusPoller } from './useOfflineStatusPoller'
import { useSessionWatcher } from './useSessionWatcher'

/** Runs the watchers of the page and shows what the session status calls for. */
export function BootSwitch() {
  useExitProtection()
  useSessionWatcher()
  useConnectionWatcher()
  useOfflineStatusPoller()
  useCartOwner()
  // Read while the session is being checked, so that the sign-in form comes complete.
  useQuery(configQuery)
  const status = SessionStore((s) => s.status)
  const view = useRef<HTMLDivElement>(null)
  // The old view fades out completely before the next one comes; the first is there at once.
  const [shown, setShown] = useState({ status, isFirst: true })
  const leaving = shown.status !== status
  useEffect(() => {
    if (!leaving) return
    const animations = view.current?.getAnimations() ?? []
    void Promise.allSettled(animations.map(({ finished }) => finished)).then(() =>
      setShown({ status: SessionStore.getState().status, isFirst: false }),
    )
  }, [leaving])
  return (
    <div
      key={shown.status}
      ref={view}
      className={joinClasses('k-view', leaving ? 'leaving' : !shown.isFirst && 'entering')}
    >
      {shown.status === 'unknown' && <Connecting />}
      {shown.status === 'signed_in' && <SignedIn />}
      {shown.status === 'signed_out' && <LoginScreen />}
    </div>
  )
}

/** The frame stays on screen while it fades out. It must ask the server for nothing then: the session is over. */
function SignedIn() {
  const isOver = SessionStore((s) => s.status !== 'signed_in')
  return (
    <IsRestoringProvider value={isOver}>
      <AppFrame />
    </IsRestoringProvider>
  )
}

const Connecting = () => (
  <div className="k-connecting" role="status" aria-busy="true" aria-label="جارٍ الاتصال بـ KESTAV">
    <span />
  </div>
)
