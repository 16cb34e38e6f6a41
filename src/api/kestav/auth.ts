import { z } from 'zod'
import { sessionEnvelopeSchema } from '../../../shared/session'
import { desktopBridge } from '../bridge'
import { toApiError } from '../errors'
import { apiRequest } from '../request'
import { okEnvelope } from './schemas'

const AUTH = '/api/v1/desktop/auth'
const signOutSchema = okEnvelope({ signed_out: z.literal(true) })

export const auth = {
  async signIn(tenantSlug: string, username: string, password: string) {
    const session = await apiRequest(
      { method: 'POST', path: `${AUTH}/login`, body: { tenant_slug: tenantSlug, username, password } },
      sessionEnvelopeSchema,
    )
    // As the server writes them, not as they were typed.
    await desktopBridge().config.rememberIdentity({ tenantSlug: session.tenant.slug, username: session.user.username })
    return session
  },

  session: () => apiRequest({ method: 'GET', path: `${AUTH}/session`, timeoutMs: 10_000 }, sessionEnvelopeSchema),

  /** Drops the host's cookies in every case, also when the server is out of reach or has ended the session. */
  async signOut(): Promise<void> {
    try {
      await apiRequest({ method: 'POST', path: `${AUTH}/logout` }, signOutSchema)
    } catch (failure) {
      const error = toApiError(failure)
      if (!error.endsSession && !error.isConnectivity) throw error
    } finally {
      await desktopBridge().kestav.clearSession()
    }
  },
}
