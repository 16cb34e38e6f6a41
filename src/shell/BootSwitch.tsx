import { IsRestoringProvider, useQuery } from '@tanstack/react-query'
import { lazy, Suspense, useEffect } from 'react'
import { configQuery } from '../navigation/desktopConfig'
import { SessionStore } from '../state/session'
import { CrossFade } from '../ui/CrossFade'
import { LoginScreen } from './signIn/LoginScreen'
import { useOfflineStatusPoller } from './sync/useOfflineStatusPoller'
import { useCartOwner } from './watchers/useCartOwner'
import { useConnectionWatcher } from './watchers/useConnectionWatcher'
import { useExitProtection } from './watchers/useExitProtection'
import { useSessionWatcher } from './watchers/useSessionWatcher'

const loadFrame = async () => ({ default: (await import('./frame/AppFrame')).AppFrame })
const AppFrame = lazy(loadFrame)

/** When the frame's program is loaded, so that the sign-in form doesn't wait for it and the frame is there in time. */
const LOAD_FRAME_AFTER_MS = { unknown: 100, signed_out: 400, signed_in: 0 }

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
  useEffect(() => {
    // A failure shows when the frame is drawn.
    const timer = setTimeout(() => loadFrame().catch(() => {}), LOAD_FRAME_AFTER_MS[status])
    return () => clearTimeout(timer)
  }, [status])
  return (
    <CrossFade view={status} className="k-view">
      {(shown) => {
        if (shown === 'unknown') return <Connecting />
        return shown === 'signed_in' ? <SignedIn /> : <LoginScreen />
      }}
    </CrossFade>
  )
}

/** The frame stays on screen while it fades out. It must ask the server for nothing then: the session is over. */
function SignedIn() {
  const isOver = SessionStore((s) => s.status !== 'signed_in')
  return (
    <IsRestoringProvider value={isOver}>
      <Suspense>
        <AppFrame />
      </Suspense>
    </IsRestoringProvider>
  )
}

const Connecting = () => (
  <div className="k-connecting" role="status" aria-busy="true" aria-label="جارٍ الاتصال بـ KESTAV">
    <span />
  </div>
)
