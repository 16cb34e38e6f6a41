import { useQueryClient } from '@tanstack/react-query'
import { useEffect, useLayoutEffect } from 'react'
import type { Session } from '../../../shared/session'
import { apiClient } from '../../api/kestav/client'
import { refreshEvery, sessionQueryKey } from '../../api/queryClient'
import { useServerUrl } from '../../navigation/desktopConfig'
import { SessionStore } from '../../state/session'
import { TimeFormatStore } from '../../state/timeFormat'
import { useRead } from '../../ui/lists/useRead'

const POLL_MS = 30_000

/** The company's clock format. `sync` also applies it: one screen does that for all. */
export function useDisplayPreferences(sync = false) {
  const client = useQueryClient()
  const serverUrl = useServerUrl()
  const tenant = SessionStore((s) => s.session?.tenant.slug)
  const user = SessionStore((s) => s.session?.user.id)
  const queryKey = ['display-preferences', serverUrl, tenant, user] as const
  const query = useRead({
    queryKey,
    queryFn: () => apiClient.displayPreferences.get(),
    enabled: user !== undefined && serverUrl !== null,
    placeholderData: undefined,
    retry: false,
    ...refreshEvery(POLL_MS),
    refetchOnWindowFocus: 'always',
  })

  const format = query.data?.time_format
  const session = SessionStore((s) => s.session)
  // Each refreshed session brings its own format along; the preferences win.
  // biome-ignore lint/correctness/useExhaustiveDependencies: see above
  useLayoutEffect(() => {
    if (sync && format) TimeFormatStore.getState().setFormat(format)
  }, [sync, format, session])

  const repliedAt = query.dataUpdatedAt
  // A session that keeps another format is read again once a reply, not once an answer.
  // biome-ignore lint/correctness/useExhaustiveDependencies: see above
  useEffect(() => {
    const asking = SessionStore.getState().session
    if (!sync || !format || !asking || format === (asking.display_time_format ?? '12')) return
    let isCurrent = true
    const isSameUser = (other: Session | null) =>
      other?.user.id === asking.user.id && other.tenant.slug === asking.tenant.slug
    apiClient.auth.session().then(
      (fresh) => {
        if (!isCurrent || !isSameUser(fresh) || !isSameUser(SessionStore.getState().session)) return
        const known = client.setQueryData<Session>(sessionQueryKey, { display_time_format: format, ...fresh })
        if (known) SessionStore.getState().signedIn(known)
      },
      () => {},
    )
    return () => {
      isCurrent = false
    }
  }, [sync, format, repliedAt, client])

  return { query, queryKey }
}
