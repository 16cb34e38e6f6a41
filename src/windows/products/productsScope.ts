import { useMemo } from 'react'
import type { Session } from '../../../shared/session'
import { useServerUrl } from '../../navigation/desktopConfig'
import { SessionStore } from '../../state/session'

/** Names the signed-in context: what was read or asked for under one text is never shown under another. */
function productsScope(serverUrl: string | null, session: Session | null): string {
  const identity = session && [
    session.tenant.id,
    session.tenant.slug,
    session.user.id,
    session.branch?.id ?? null,
    session.branch_scope,
    [...session.permissions].sort(),
  ]
  return `${serverUrl}:${JSON.stringify(identity)}`
}

export function useProductsScope(): string {
  const serverUrl = useServerUrl()
  const session = SessionStore((s) => s.session)
  return useMemo(() => productsScope(serverUrl, session), [serverUrl, session])
}
