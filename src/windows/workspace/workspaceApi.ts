import { z } from 'zod'
import { desktopBridge } from '../../api/bridge'
import { apiErrorFromFailure } from '../../api/errors'
import { parseApiResponse } from '../../api/request'
import { requestServerAssistant } from '../../api/serverAssistant'
import { navigationTargetSchema } from '../../navigation/navigationTarget'

const BASE = '/api/v1/desktop/workspace'
/** A language model takes its time. */
const ANSWER_MS = 60_000

const reply = <Fields extends z.ZodRawShape>(fields: Fields) => z.object({ ok: z.literal(true), ...fields })

const salesFigures = reply({
  value: z.number(),
  /** Yesterday's. */
  previous: z.number(),
  /** In percent; null without a yesterday to compare with. */
  change: z.number().nullable(),
  date: z.string(),
  captured_at: z.string(),
})
const receivables = reply({
  value: z.number(),
  overdue: z.number(),
  /** Customers who owe something. */
  debtors: z.int(),
  captured_at: z.string(),
})
const shipping = reply({ open_manifests: z.int().min(0) })

const activityRow = z.object({
  id: z.int(),
  title: z.string(),
  actor: z.string(),
  at: z.string(),
  target: navigationTargetSchema,
  deleted: z.boolean(),
})
export type ActivityRow = z.infer<typeof activityRow>
const activityPage = reply({ rows: z.array(activityRow), has_more: z.boolean() })

const assistantAnswer = z.object({ success: z.literal(true), message: z.string() })

/** `cachedAt` is set when the host answered from what it had saved. */
type WorkspaceReply<Value> = { value: Value; cachedAt?: number }

async function workspaceRequest<Value>(
  kind: string,
  schema: z.ZodType<Value>,
  query?: Record<string, number>,
): Promise<WorkspaceReply<Value>> {
  const askedAt = performance.now()
  const answer = await desktopBridge().kestav.request({
    method: 'GET',
    path: `${BASE}/${kind}`,
    ...(query && { query }),
  })
  const value = parseApiResponse(answer, schema, true, askedAt)
  return { value, ...(answer.ok && answer.source === 'offline' && { cachedAt: answer.cachedAt }) }
}

/** The server's side of the home. */
export const workspaceApi = {
  sales: () => workspaceRequest('sales', salesFigures),
  receivables: () => workspaceRequest('receivables', receivables),
  shipping: () => workspaceRequest('shipping', shipping),
  /** The rows older than the row `before`; 0 asks for the newest. */
  activity: (before = 0) => workspaceRequest('activity', activityPage, before > 0 ? { before } : undefined),

  /** A question to the server's own assistant. */
  async ask(message: string): Promise<string> {
    const askedAt = performance.now()
    const answer = await requestServerAssistant('chat', { body: { message }, timeoutMs: ANSWER_MS })
    // A slow model says nothing about the connection, so nobody else hears of it.
    if (!answer.ok && answer.failure === 'timeout') throw apiErrorFromFailure(answer)
    return parseApiResponse(answer, assistantAnswer, true, askedAt).message
  },
}
