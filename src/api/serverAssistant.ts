import { ASSISTANT_AREA, type JsonValue, type KestavResponse } from '../../shared/ipc'
import { desktopBridge } from './bridge'
import { auth } from './kestav/auth'

type AssistantRequest = { body?: { [member: string]: JsonValue }; timeoutMs?: number }

/** Asks the server's assistant or one of its tools. The connection watcher isn't told: a slow answer is no lost line. */
export async function requestServerAssistant(path: string, asked: AssistantRequest = {}): Promise<KestavResponse> {
  const { body, timeoutMs } = asked
  const response = await desktopBridge().kestav.request({
    method: body ? 'POST' : 'GET',
    path: `${ASSISTANT_AREA}${path}`,
    ...(body && { body }),
    ...(timeoutMs && { timeoutMs }),
  })
  // The host takes any 403 for the end of the user's access and keeps no command until the session is confirmed again.
  if (!response.ok && response.status === 403) await auth.session().catch(() => {})
  return response
}
