import { z } from 'zod'
import type { JsonValue, KestavResponse } from '../../../shared/ipc'
import { KestavApiError } from '../../api/errors'
import { requestServerAssistant } from '../../api/serverAssistant'
import { conversationScope, type ToolSource } from '../../navigation/assistantStore'
import { workspaceApi } from '../../windows/workspace/workspaceApi'
import { toolTitle } from './toolRecords'

const NOT_READ = 'تعذر قراءة بيانات كيستاف. افحص الاتصال بالخادم.'
const OTHER_SCOPE = 'تغير نطاق الحساب'
const NO_ASSISTANT =
  'النموذج المحلي غير متاح، وتعذر الوصول لمساعد خادم كيستاف. تحقق من الاتصال أو من تفعيل المساعد في الشركة.'

const serverTool = z.object({
  name: z.string(),
  description: z.string(),
  /** A JSON schema. */
  parameters: z.record(z.string(), z.json()),
})

const toolCatalogue = z.object({
  success: z.literal(true),
  /** The server's name for the account that the tools were offered to. */
  scope: z.string(),
  tools: z.array(serverTool),
  read_only: z.literal(true),
})
export type ToolCatalogue = z.infer<typeof toolCatalogue>

const toolReply = z.object({
  success: z.boolean(),
  data: z.unknown().optional(),
  meta: z.object({ timestamp: z.string(), read_only: z.literal(true) }).optional(),
  error: z.object({ code: z.string() }).optional(),
})

const isStatus = (response: KestavResponse, ...statuses: number[]) =>
  !response.ok && response.failure === 'http' && statuses.includes(response.status ?? 0)

async function serverAssistantRequest(path: string, body?: { [member: string]: JsonValue }): Promise<JsonValue> {
  const response = await requestServerAssistant(path, { body })
  if (response.ok) return response.data
  if (isStatus(response, 403, 404)) {
    throw new Error(
      'أدوات البيانات غير مفعلة لحسابك أو للشركة. التعليم والدليل متاحان، وفعّل صلاحية المساعد من إدارة كيستاف لاستخدام البيانات.',
    )
  }
  if (isStatus(response, 409)) throw new Error('تغيّر الحساب أو الفرع. أعد السؤال ضمن النطاق الحالي.')
  // By its kind, readers know whether to try again by themselves.
  const { failure } = response
  const kind = failure === 'timeout' ? failure : failure === 'http' ? 'server' : 'network'
  throw new KestavApiError(kind, { message: NOT_READ })
}

function understood<Schema extends z.ZodType>(schema: Schema, data: unknown): z.output<Schema> {
  const result = schema.safeParse(data)
  if (!result.success) throw new Error(NOT_READ)
  return result.data
}

/** The questions about the company's data that the server answers to this user. */
export const loadToolCatalog = async (): Promise<ToolCatalogue> =>
  understood(toolCatalogue, await serverAssistantRequest('tools'))

/** One answer about the company's data. `scope` is the catalogue's; `conversation` is whose question it is for. */
export async function callServerTool(
  name: string,
  given: { [parameter: string]: JsonValue },
  scope: string,
  conversation = conversationScope(),
): Promise<ToolSource> {
  if (conversation !== conversationScope()) throw new Error(OTHER_SCOPE)
  const data = await serverAssistantRequest('tool', { name, arguments: given, scope })
  if (conversation !== conversationScope()) throw new Error(OTHER_SCOPE)
  const reply = understood(toolReply, data)
  if (!reply.success) {
    throw new Error(
      reply.error?.code === 'PERMISSION_DENIED'
        ? 'ليس لديك صلاحية قراءة هذا السجل'
        : 'لم تتمكن أداة كيستاف من قراءة السجل المطلوب. راجع الاختيار والنطاق.',
    )
  }
  const at = reply.meta?.timestamp ?? new Date().toISOString()
  return { name, title: toolTitle(name), at, data: reply.data, arguments: given }
}

/** The answer of the server's own assistant. */
export async function askServerAssistant(question: string): Promise<string> {
  try {
    return await workspaceApi.ask(question.slice(0, 4_000))
  } catch {
    throw new Error(NO_ASSISTANT)
  }
}
