import { z } from 'zod'
import { type LocalTool, type LocalToolCall, localToolSchema } from '../../../shared/localAssistant'
import { type draftSchemas, validateDraft } from '../../navigation/assistantDrafts'
import type { Proposal, ToolSource } from '../../navigation/assistantStore'
import { navigationTargetSchema } from '../../navigation/navigationTarget'
import { PageDetailsStore } from '../../navigation/pageDetails'
import { canOpenWindow } from '../../navigation/windowAccess'
import { SessionStore } from '../../state/session'
import type { WindowId } from '../../state/windows'
import { searchGuides } from '../guides/searchGuides'
import { BUILT_IN_NAMES, builtInTools } from './builtInTools'
import { trimToolData } from './modelText'
import { callServerTool, type ToolCatalogue } from './serverTools'
import { extractRecords, isPlainObject, recordTarget, toolTitle } from './toolRecords'
import { hasCreateIntent, selectToolsForQuestion } from './toolSelection'

const MAX_CALLS = 12
const DEFAULT_LIMIT = 5

const title = z.string().max(150)
const helpArguments = z.object({ query: z.string() })
const openArguments = z.object({ window: z.string(), title, entityId: z.int().optional() })
const prepareArguments = z.object({ kind: z.string(), title, fields: z.unknown() })
const jsonRecord = z.record(z.string(), z.json())

/** What the model may use for a question. */
export function offerTools(question: string, catalogue: ToolCatalogue | null, hasImage: boolean): LocalTool[] {
  const wantsDraft = hasCreateIntent(question)
  // The host refuses the whole question for one tool that breaks its rule.
  const usable = (catalogue?.tools ?? []).filter(
    (tool) => localToolSchema.safeParse(tool).success && !BUILT_IN_NAMES.includes(tool.name),
  )
  const chosen = new Set(selectToolsForQuestion(usable, question))
  // An invoice on a photo names products and a supplier that the question doesn't.
  const forImage = hasImage && wantsDraft ? ['search_products', 'search_supplier'] : []
  for (const tool of usable) if (forImage.includes(tool.name)) chosen.add(tool)
  return [...builtInTools(wantsDraft), ...chosen]
}

/** This ends the question, unlike a tool's failure, which the model is told of. */
class TooManyCalls extends Error {}

type ToolRunSettings = {
  offered: LocalTool[]
  catalogue: ToolCatalogue | null
  conversation: string
  window: WindowId | null
  onStatus: (status: string) => void
}

/** Does what the model asks for during one question, and collects what the answer will show. */
export function createToolRun({ offered, catalogue, conversation, window, onStatus }: ToolRunSettings) {
  const sources: ToolSource[] = []
  const proposals: Proposal[] = []
  const guides = new Set<string>()
  /** Records that this question's results have shown; the model may name no others. */
  const seen = new Set<string>()
  let calls = 0

  function help(given: unknown) {
    const found = searchGuides(helpArguments.parse(given).query, window)
    for (const guide of found) guides.add(guide.id)
    return found
  }

  function open(given: unknown) {
    const { title, entityId, ...place } = openArguments.parse(given)
    const target = navigationTargetSchema.safeParse({ ...place, ...(entityId && { entityId }) })
    if (
      !target.success ||
      !canOpenWindow(target.data.window, SessionStore.getState().session) ||
      (entityId && !seen.has(`${place.window}:${entityId}`))
    ) {
      throw new Error('السجل لم يُتحقق منه ضمن نتائج هذا السؤال')
    }
    proposals.push({ kind: 'open', title, target: target.data })
    return { prepared: true, needs_user_click: true }
  }

  function prepare(given: unknown) {
    const { kind, title, fields: written } = prepareArguments.parse(given)
    const fields = validateDraft(kind, written)
    const isKnown = (place: WindowId, id: number) =>
      seen.has(`${place}:${id}`) || PageDetailsStore.getState().details[place]?.record?.id === id
    if (
      ('supplier_id' in fields && !isKnown('suppliers', fields.supplier_id)) ||
      ('order_id' in fields && !isKnown('orders', fields.order_id))
    ) {
      throw new Error('حدد السجل من نتائج البحث أو افتحه في نافذته أولاً')
    }
    proposals.push({ kind: 'prepare', title, action: kind as keyof typeof draftSchemas, fields })
    return { proposal_only: true, not_saved: true, needs_review: true }
  }

  async function read(tool: LocalTool, written: unknown) {
    if (!catalogue) throw new Error('أدوات البيانات غير متاحة')
    onStatus(`أقرأ ${toolTitle(tool.name)}…`)
    const given = jsonRecord.parse(written)
    const { properties } = tool.parameters
    if (isPlainObject(properties) && 'limit' in properties) given.limit ||= DEFAULT_LIMIT
    const source = await callServerTool(tool.name, given, catalogue.scope, conversation)
    sources.push(source)
    for (const record of extractRecords(source.data)) {
      const target = recordTarget(source, record)
      if (target?.entityId) seen.add(`${target.window}:${target.entityId}`)
    }
    return { success: true, source: source.title, at: source.at, data: trimToolData(source.data) }
  }

  async function answer({ function: called }: LocalToolCall): Promise<unknown> {
    const tool = offered.find(({ name }) => name === called.name)
    if (!tool) throw new Error('الأداة غير متاحة ضمن هذا السؤال أو الصلاحيات')
    const given: unknown = JSON.parse(called.arguments)
    if (!isPlainObject(given)) throw new Error('the arguments must be a JSON object')
    if (tool.name === 'kestav_help') return help(given)
    if (tool.name === 'kestav_open') return open(given)
    if (tool.name === 'kestav_prepare') return prepare(given)
    return read(tool, given)
  }

  return {
    sources,
    proposals,
    guides,
    /** The result for the model, which is also told what went wrong. */
    async run(call: LocalToolCall): Promise<unknown> {
      calls += 1
      if (calls > MAX_CALLS) throw new TooManyCalls('وصلنا إلى حد قراءات السؤال. قسّم الطلب إلى أسئلة أصغر.')
      try {
        return await answer(call)
      } catch (error) {
        return { success: false, error: (error instanceof Error && error.message) || 'تعذر إكمال الأداة' }
      }
    },
  }
}
