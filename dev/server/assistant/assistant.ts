/*
 * Serves three calls for signed-in users: the list of tools open to them, the running of one tool,
 * and a chat reply made without a language model. The catalogue gives out a scope that callTool
 * expects back, so a tool runs only while company, user, branch and permissions are still those of
 * the catalogue. Tool modules supply the answers; permissions and arguments are checked here
 * before they run.
 */
import { z } from 'zod'
import { permissionsOf } from '../company/staff'
import { timestamp } from '../company/time'
import type { Call } from '../http/call'
import { requiredText } from '../http/input'
import { conflict, Refusal } from '../http/refusal'
import { revisionOf } from '../http/revisions'
import type { Group } from '../http/router'
import { salesFigures } from '../reports/sales'
import { partyTools } from './parties'
import { shippingTools } from './shipping'
import { argumentsOf, parametersOf, periodOf, type Tool } from './tool'
import { tradeTools } from './trade'

/** Read-only questions about the company's data, for language models; and the server's own assistant. */
export const assistant: Group = {
  success: {
    'GET /kestav-ai/api/desktop/tools': ['signed in', catalogue],
    'POST /kestav-ai/api/desktop/chat': ['signed in', chat],
  },
  raw: { 'POST /kestav-ai/api/desktop/tool': ['signed in', callTool] },
}

const TOOLS: readonly Tool[] = [...partyTools, ...tradeTools, ...shippingTools]

/** Names whose data the answers are about: another branch or other permissions make another one. */
const scopeOf = ({ company, user, branchId }: Call) =>
  revisionOf([company.id, user.id, branchId, permissionsOf(company, user)])

function catalogue(call: Call) {
  const tools = TOOLS.filter((tool) => call.can(tool.needs))
  return {
    scope: scopeOf(call),
    tools: tools.map((tool) => ({
      name: tool.name,
      description: tool.description,
      parameters: parametersOf(tool),
    })),
    read_only: true,
  }
}

const failed = (code: string, message: string) => ({ success: false, error: { code, message } })

function callTool(call: Call) {
  const {
    name,
    arguments: given,
    scope,
  } = call.read(z.object({ name: z.string(), arguments: z.unknown(), scope: z.string() }))
  // An outdated scope is thrown as a conflict, unlike the failures below, which are returned as
  // results with a code.
  if (scope !== scopeOf(call)) throw conflict('تغيّر الحساب أو الفرع.')
  const tool = TOOLS.find((tool) => tool.name === name)
  if (!tool) return failed('UNKNOWN_TOOL', 'الأداة غير موجودة.')
  // The name comes from the request and needn't be one that the catalogue offered, so the
  // permission is checked again.
  if (!call.can(tool.needs)) return failed('PERMISSION_DENIED', 'ليست لديك صلاحية لهذه العملية.')
  // Missing or null arguments count as an empty object, which suits tools that require none.
  const checked = argumentsOf(tool).safeParse(given ?? {})
  if (!checked.success) return failed('INVALID_ARGUMENTS', z.prettifyError(checked.error))
  try {
    const data = tool.run(call, checked.data)
    return { success: true, data, meta: { timestamp: timestamp(call.company.now()), read_only: true } }
  } catch (error) {
    // A refusal from the tool becomes a result that can be read as an answer; other errors go on
    // to the caller.
    if (error instanceof Refusal) return failed('NOT_FOUND', error.message)
    throw error
  }
}

/** No language model: it knows today's sales and says so. */
function chat(call: Call) {
  const { message } = call.read(z.object({ message: requiredText('اكتب سؤالك.').pipe(z.string().max(4_000)) }))
  // Without the permission for reports, a question about sales gets the general reply, with no
  // figure in it.
  if (!/مبيعات|بيع/.test(message) || !call.can('view_reports'))
    return { message: 'أستطيع الإجابة عن مبيعات اليوم. للأسئلة الأخرى فعّل النموذج المحلي من الإعدادات.' }
  const { net, invoices } = salesFigures(call.company, periodOf(call, { period: 'today' }))
  return { message: `مبيعات اليوم ${net.toLocaleString('en-US')} د.ع من ${invoices} فاتورة.` }
}
