import type { JsonValue } from '../../../shared/ipc'
import { formatNumber } from '../../format'
import { conversationScope } from '../../navigation/assistantStore'
import type { WindowId } from '../../state/windows'
import { callServerTool, loadToolCatalog } from '../engine/serverTools'
import { isPlainObject, type ToolRecord } from '../engine/toolRecords'

type AssistantAlert = {
  /** The tool's name. */
  id: string
  level: 'warning' | 'info'
  text: string
  question: string
  window: WindowId
}
type Check = Omit<AssistantAlert, 'text'> & {
  given: { [parameter: string]: JsonValue }
  /** The figure that there is something to say about, when it isn't 0. */
  figure: (data: ToolRecord) => unknown
  say: (figure: number, data: ToolRecord) => string
}

const number = (value: unknown): number => (typeof value === 'number' && Number.isFinite(value) ? value : 0)
const money = (value: unknown) => `${formatNumber(number(value))} د.ع`
/** The list was asked for up to the limit: there may be more. */
const upTo = (limit: number, count: number) => (count >= limit ? `${limit}+` : `${count}`)
const count = (data: ToolRecord) => data.count

const CHECKS: Check[] = [
  {
    id: 'get_low_stock',
    given: { limit: 40 },
    figure: count,
    level: 'warning',
    say: (figure) => `${upTo(40, figure)} منتج وصل للحد الأدنى أو نفد`,
    question: 'شنو المنتجات اللي قربت تخلص؟',
    window: 'products',
  },
  {
    id: 'get_overdue_installments',
    given: { limit: 1 },
    figure: count,
    level: 'warning',
    say: (figure, { amount }) => `${figure} قسط متأخر بمبلغ ${money(amount)}`,
    question: 'شنو الأقساط المتأخرة؟',
    window: 'customers',
  },
  {
    id: 'get_pending_agent_reports',
    given: { limit: 20 },
    figure: count,
    level: 'info',
    say: (figure) => `${upTo(20, figure)} كشف مندوب بانتظار التنفيذ`,
    question: 'شنو كشوف المندوبين المعلقة؟',
    window: 'shipping',
  },
  {
    id: 'get_purchases_summary',
    given: { period: 'this_month', unpaid_only: true, limit: 1 },
    figure: ({ totals }) => isPlainObject(totals) && totals.remaining,
    level: 'info',
    say: (figure) => `مشتريات هذا الشهر غير المسددة ${money(figure)}`,
    question: 'شنو فواتير الشراء غير المسددة؟',
    window: 'purchases',
  },
  {
    id: 'get_expense_anomalies',
    given: { period: 'this_month', limit: 3 },
    figure: count,
    level: 'warning',
    say: (figure) => `${figure} فئة مصاريف أعلى من معدلها هذا الشهر`,
    question: 'شنو المصاريف غير الطبيعية هذا الشهر؟',
    window: 'expenses',
  },
  {
    id: 'get_duplicate_customers',
    given: { limit: 1 },
    figure: ({ groups_count }) => groups_count,
    level: 'info',
    say: (figure) => `${figure} رقم هاتف مسجل لأكثر من عميل`,
    question: 'منو العملاء المكررين بنفس الرقم؟',
    window: 'customers',
  },
]

const FRESH_MS = 10 * 60_000
const known = new Map<string, { at: number; alerts: AssistantAlert[] }>()

/** What needs attention today, read from the company's data without any model. */
export async function loadAssistantAlerts(): Promise<AssistantAlert[]> {
  const conversation = conversationScope()
  const earlier = known.get(conversation)
  if (earlier && Date.now() - earlier.at < FRESH_MS) return earlier.alerts
  const { tools, scope } = await loadToolCatalog()

  async function run({ id, given, figure, say, ...alert }: Check): Promise<AssistantAlert[]> {
    // One check that fails takes only its own alert away.
    const source = await callServerTool(id, given, scope, conversation).catch(() => null)
    const data = isPlainObject(source?.data) ? source.data : {}
    const found = number(figure(data))
    return found ? [{ id, ...alert, text: say(found, data) }] : []
  }
  const offered = CHECKS.filter(({ id }) => tools.some((tool) => tool.name === id))
  const found = (await Promise.all(offered.map(run))).flat()
  const alerts = [...found.filter(({ level }) => level === 'warning'), ...found.filter(({ level }) => level === 'info')]
  if (conversation === conversationScope()) known.set(conversation, { at: Date.now(), alerts })
  return alerts
}
