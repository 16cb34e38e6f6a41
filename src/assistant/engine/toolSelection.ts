import { AssistantStore } from '../../navigation/assistantStore'
import { PageDetailsStore } from '../../navigation/pageDetails'
import { type WindowId, WindowStore } from '../../state/windows'
import {
  DOMAIN_SEARCH,
  DOMAIN_WORDS,
  type IntentDomain,
  normalizeIntentText,
  toolIntent,
  WINDOW_DOMAINS,
} from './toolIntents'

/** A small model answers better when it sees few tools. */
const TOOL_LIMIT = 7

const CREATE_WORDS = /جهز|اضف|ضيف|سجل|اعمل|انشي|سوي|مسوده|جديد|افتح فاتوره|اكتب/
const REFERS_BACK = /(?:هذا|هذه|هاي|هذي|نفسه|نفس|وضعه|رصيده|كشفه|حركته|عليه|الها|اله)(?: |$)/
/** Tools that read one record by its id, which has to be found first. */
const READS_ONE_RECORD = /^get_(?:customer|product|supplier|delivery_agent|order(?!s))/

const SHIFT_SUMMARY = /ملخص.*(?:دوام|اليوم)|بدايه الدوام/
const SHIFT_TOOLS = ['get_daily_sales', 'get_low_stock', 'get_receivables_summary', 'get_overdue_installments']

/** Whether the user wants something made or prepared. */
export const hasCreateIntent = (question: string): boolean => CREATE_WORDS.test(normalizeIntentText(question))

type Situation = {
  question: string
  limit?: number
  /** The tools behind the last answer. */
  recentTools: string[]
  window: WindowId | null
  /** The window shows one record. */
  hasRecord: boolean
}

/** The tools that fit a question, the best first. */
function selectTools<Tool extends { name: string }>(
  catalogue: Tool[],
  { question, limit = TOOL_LIMIT, recentTools, window, hasRecord }: Situation,
): Tool[] {
  const asked = normalizeIntentText(question)
  const padded = ` ${asked} `
  const domains = scoreDomains(asked, padded, recentTools)
  const shown = window && WINDOW_DOMAINS[window]
  if (shown) {
    domains.set(shown, (domains.get(shown) ?? 0) + (domains.size ? 1 : 2) + (hasRecord ? 0.5 : 0))
  }

  const isShiftSummary = SHIFT_SUMMARY.test(padded)
  const score = ({ name }: Tool): number => {
    const intent = toolIntent(name)
    const found = intent?.phrases.filter((phrase) => padded.includes(phrase)) ?? []
    return (
      (isShiftSummary && SHIFT_TOOLS.includes(name) ? 6 : 0) +
      found.reduce((points, phrase) => points + (phrase.includes(' ') ? 4 : 3), 0) +
      ((intent && domains.get(intent.domain)) ?? 0)
    )
  }
  const fitting = catalogue
    .map((tool) => ({ tool, points: score(tool) }))
    .filter(({ points }) => points >= 2)
    .sort((one, other) => other.points - one.points)

  const chosen = new Set<Tool>()
  for (const { tool } of fitting) {
    const added = [tool, partnerOf(tool, catalogue)].filter((one) => one && !chosen.has(one)) as Tool[]
    if (!chosen.has(tool) && chosen.size + added.length <= limit) for (const one of added) chosen.add(one)
  }
  if (chosen.size) return [...chosen]
  return catalogue.filter(({ name }) => name.startsWith('search_') || name === 'get_daily_sales').slice(0, limit)
}

function scoreDomains(asked: string, padded: string, recentTools: string[]): Map<IntentDomain, number> {
  const domains = new Map<IntentDomain, number>()
  for (const [domain, words] of Object.entries(DOMAIN_WORDS) as [IntentDomain, string[]][]) {
    if (words.some((word) => padded.includes(word))) domains.set(domain, 2)
  }
  if (domains.size && !REFERS_BACK.test(asked) && asked.split(' ').length > 3) return domains
  for (const name of recentTools) {
    const domain = toolIntent(name)?.domain
    if (domain && !domains.has(domain)) domains.set(domain, 1.5)
  }
  return domains
}

function partnerOf<Tool extends { name: string }>({ name }: Tool, catalogue: Tool[]): Tool | undefined {
  const domain = READS_ONE_RECORD.test(name) ? toolIntent(name)?.domain : undefined
  return domain && catalogue.find((tool) => tool.name === DOMAIN_SEARCH[domain])
}

/** The same for what the user is looking at and has just been told. */
export function selectToolsForQuestion<Tool extends { name: string }>(catalogue: Tool[], question: string): Tool[] {
  const window = WindowStore.getState().active
  const lastAnswer = AssistantStore.getState().messages.findLast((message) => message.sources?.length)
  return selectTools(catalogue, {
    question,
    window,
    recentTools: lastAnswer?.sources?.map((source) => source.name) ?? [],
    hasRecord: Boolean(window && PageDetailsStore.getState().details[window]?.record),
  })
}
