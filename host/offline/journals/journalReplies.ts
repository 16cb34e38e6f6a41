import type { JsonValue, KestavFailure, KestavResponse } from '../../../shared/ipc'
import { isRefusedForGood } from '../../../shared/refusals'

export const UNAUTHENTICATED: KestavFailure = { ok: false, failure: 'unauthenticated' }

/** The host's own refusal of a command, in the form of the server's. */
export const rejected = (error: string, status = 409): KestavFailure => ({
  ok: false,
  failure: 'http',
  status,
  data: { success: false, error },
  source: 'host',
})

/** An answer that needed no server; `source` tells the page when that was for want of one. */
export const localSuccess = (data: unknown, source?: 'offline'): KestavResponse => ({
  ok: true,
  status: 200,
  data: { success: true, data: data as JsonValue },
  ...(source && { source }),
})

/** The server says no for good; of a repeat it must follow that the earlier attempt was not applied either. */
export const isFinalRefusal = (reply: KestavResponse, isRepeat = false): boolean =>
  !reply.ok && reply.failure === 'http' && isRefusedForGood(reply.status, isRepeat)
