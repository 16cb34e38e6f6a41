import { z } from 'zod'
import { sessionEnvelopeSchema } from '../../../shared/session'
import { desktopBridge } from '../bridge'
import { toApiError } from '../errors'
import { get, post } from './calls'
import { okEnvelope } from './schemas'

const BASE = '/api/v1/desktop/auth'
const signOutSchema = okEnvelope({ signed_out: z.literal(true) })

export const auth = {
  async signIn(tenantSlug: string, username: string, password: string) {
    const session = await post(`${BASE}/login`, sessionEnvelopeSchema, { tenant_slug: tenantSlug, username, password })
    // As the server writes them, not as they were typed.
    await desktopBridge().config.rememberIdentity({ tenantSlug: session.tenant.slug, username: session.user.username })
    return session
  },

  session: () => get(`${BASE}/session`, sessionEnvelopeSchema, undefined, { timeoutMs: 10_000 }),

  /** Drops the host's cookies in every case, also when the server is out of reach or has ended the session. */
  async signOut(): Promise<void> {
    try {
      await post(`${BASE}/logout`, signOutSchema)
    } catch (failure) {
      const error = toApiError(failure)
      if (!error.endsSession && !error.isConnectivity) throw error
    } finally {
      await desktopBridge().kestav.clearSession()
    }
  },
}
