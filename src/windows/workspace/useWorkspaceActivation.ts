import { useQueryClient } from '@tanstack/react-query'
import { useEffect, useRef } from 'react'
import { useServerUrl } from '../../navigation/desktopConfig'
import { navigateTo } from '../../navigation/navigateTo'
import { canOpenWindow } from '../../navigation/windowAccess'
import { WorkspaceStore } from '../../navigation/workspaceStore'
import { SessionStore } from '../../state/session'
import { type WindowId, WindowStore } from '../../state/windows'

const REFRESH_DELAY_MS = 120

/** Binds the workspace to the signed-in user, and keeps its history and figures current. */
export function useWorkspaceActivation() {
  const serverUrl = useServerUrl()
  const session = SessionStore((s) => s.session)
  const welcomed = useRef('')

  // First, since the start window is a visit, too.
  useEffect(
    () =>
      WindowStore.subscribe(({ active }, before) => {
        if (active && active !== before.active) recordVisit(active)
      }),
    [],
  )

  useEffect(() => {
    if (!session || !serverUrl) {
      WorkspaceStore.getState().reset()
      return
    }
    WorkspaceStore.getState().activate(serverUrl, session)
    const { identity, prefs } = WorkspaceStore.getState()
    if (identity === welcomed.current) return
    welcomed.current = identity
    if (prefs.home !== 'workspace' && canOpenWindow(prefs.home, session)) navigateTo({ window: prefs.home })
  }, [session, serverUrl])

  useFreshFigures()
}

function recordVisit(window: WindowId) {
  const { saved, record } = WorkspaceStore.getState()
  record(saved.find((target) => target.window === window) ?? { window }, true)
}

/** What the home shows is read again shortly after anything has been saved. */
function useFreshFigures() {
  const client = useQueryClient()
  useEffect(() => {
    let timer: ReturnType<typeof setTimeout> | undefined
    function refreshSoon() {
      clearTimeout(timer)
      timer = setTimeout(() => void client.invalidateQueries({ queryKey: ['workspace'] }), REFRESH_DELAY_MS)
    }
    const stop = client.getMutationCache().subscribe((event) => {
      if (event.type !== 'updated' || event.action.type !== 'success') return
      const [area, name] = event.mutation.options.mutationKey ?? []
      if (area !== 'workspace' || name !== 'assistant-read') refreshSoon()
    })
    document.addEventListener('kestav:form-saved', refreshSoon)
    return () => {
      clearTimeout(timer)
      stop()
      document.removeEventListener('kestav:form-saved', refreshSoon)
    }
  }, [client])
}
