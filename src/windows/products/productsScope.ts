import { useMemo } from 'react'
import { useServerUrl } from '../../navigation/desktopConfig'
import { SessionStore, sessionFingerprint } from '../../state/session'

/** Names the signed-in context: what was read or asked for under one text is never shown under another. */
export function useProductsScope(): string {
  const serverUrl = useServerUrl()
  const session = SessionStore((s) => s.session)
  return useMemo(() => `${serverUrl}:${sessionFingerprint(session)}`, [serverUrl, session])
}
