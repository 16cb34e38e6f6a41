/*
 * Picks a reply by fixed word patterns over the latest user message and the tool results that
 * follow it. Without a result it asks for one tool call; with one it proposes a draft, carries an
 * id from a search into the best tool, or reads figures out as a sentence. No state is kept
 * between calls, so the next step is worked out again from the message list. The order of the
 * offered tools matters: the first one whose name doesn't start with kestav_ counts as the best.
 */
import type { ModelCall, ModelMessage, ModelRequest, ModelTool } from './dialects'

/*
 * Stands for a small language model: it reads with the first tool that it is offered and says the first figures of what
 * comes back. Enough to use the assistant by hand, and to see which tool a question leads to.
 */

type Answer = { text?: string[]; calls?: ModelCall[] }
type Fields = Record<string, unknown>
type Result = { success?: boolean; source?: string; data?: Fields; error?: string; proposal_only?: true }

const isRecord = (value: unknown): value is Fields =>
  typeof value === 'object' && value !== null && !Array.isArray(value)

/** What usually stands right before a name. */
const BEFORE_NAME =
  /^(?:.*\s)?(?:عن|على|اسمه|(?:ال|لل)?(?:عميل|زبون|مورد|منتج|مندوب)|رصيد|سعر|كشف|حركة|كمية|هاتف)\s+(.+)$/
/**
 * A noun counts only with the suffix ه and as a whole word: رصيده ("his balance") refers back,
 * رصيد alone doesn't.
 */
const REFERS_BACK = /(?:^|\s)(?:هذا|هاي|هذه|\S*(?:رصيد|كشف|حركت|وضع|سعر|كميت|دين|عند|علي)ه)(?:\s|$)/

/**
 * The first match wins, so a question with both أمس and اليوم gets "yesterday".
 */
const PERIODS: [RegExp, string][] = [
  [/الشهر الماضي/, 'last_month'],
  [/[أا]مس|البارحة/, 'yesterday'],
  [/[أا]لاسبوع|الأسبوع/, 'this_week'],
  [/السنة/, 'this_year'],
  [/اليوم/, 'today'],
]
const BREAKDOWNS: [RegExp, string][] = [
  [/موظف/, 'employee'],
  [/فرع|فروع/, 'branch'],
  [/فئة|تصنيف/, 'category'],
  [/دفع|نقدي/, 'payment'],
]
const DRAFTS: [RegExp, string][] = [
  [/شراء/, 'purchase'],
  [/تحويل|نقل/, 'transfer'],
]
const chosen = (choices: [RegExp, string][], question: string) => choices.find(([words]) => words.test(question))?.[1]

export function answerModestly({ messages, tools }: ModelRequest): Answer {
  const asked = messages.findLastIndex((message) => message.role === 'user')
  // Vowel marks, the stretching character and punctuation would keep the word patterns from
  // matching. Without a user message the question is empty.
  const question = (messages[asked]?.content ?? '').replace(/[؟?.!،\u064b-\u0652\u0640]/g, '').trim()
  // Results of earlier questions are left out, or they would be taken for an answer to this one.
  const results = messages.slice(asked + 1).flatMap(resultOf)
  const last = results.at(-1)
  if (last?.proposal_only) return say('جهّزت المسودة، راجعها قبل الحفظ.')
  const dataTools = tools.filter((tool) => !tool.name.startsWith('kestav_'))
  const [best] = dataTools
  if (!last) {
    if (messages[asked]?.hasImage) return say('وصلت الصورة، لكن هذا النموذج التجريبي لا يقرأ الصور.')
    if (!best) return say('هذا نموذج تجريبي: يجاوب عن بيانات الشركة من أدواتها.')
    return firstReading(question, best, dataTools, messages)
  }
  const record = last.data && firstRecord(last.data)
  const draft = record && tools.some((tool) => tool.name === 'kestav_prepare') && draftOf(question, record)
  if (draft) return { calls: [{ name: 'kestav_prepare', arguments: draft }] }
  const [needed] = best?.parameters.required ?? []
  // A search came back and its first row holds the id that the best tool needs, so that tool is
  // read next. A statement has rows too, but also the id at its top level; without that check it
  // would be asked for again and again.
  if (best && needed?.endsWith('_id') && last.data?.rows && !last.data[needed] && record?.[needed]) {
    return { calls: [{ name: best.name, arguments: { [needed]: record[needed] } }] }
  }
  return sayFigures(last)
}

/**
 * Gives the text word by word, each with the spaces after it: "a b" becomes "a " and "b".
 */
const say = (text: string): Answer => ({ text: text.match(/\S+\s*/g) ?? [text] })

function resultOf({ role, content }: ModelMessage): Result[] {
  return role === 'tool' ? [JSON.parse(content)] : []
}

function firstReading(question: string, best: ModelTool, offered: ModelTool[], messages: ModelMessage[]): Answer {
  const [needed] = best.parameters.required ?? []
  const read = (tool: ModelTool, given: Fields) => ({ calls: [{ name: tool.name, arguments: given }] })
  if (needed?.endsWith('_id')) {
    // A record on screen saves the search, but only when the question points back to it.
    const shown = REFERS_BACK.test(question) && recordOnScreen(messages)
    if (shown) return read(best, { [needed]: shown })
    const search = offered.find((tool) => tool.parameters.required?.includes('query'))
    if (search) return read(search, { query: nameIn(question) })
  }
  const takes = (name: string) => Object.hasOwn(best.parameters.properties ?? {}, name)
  // A comparison sets the period that is asked about against the one before it.
  const period = takes('period') && !/قارن/.test(question) && chosen(PERIODS, question)
  // Spreading false or undefined adds nothing, so only parameters that the tool declares are sent.
  // For "مبيعات الشهر الماضي", a tool with "by" and "period" gets "day" and "last_month".
  return read(best, {
    ...(takes('query') && { query: nameIn(question) }),
    ...(takes('by') && { by: chosen(BREAKDOWNS, question) ?? 'day' }),
    ...(takes('report') && { report: question.split(' ').at(-1) }),
    ...(takes('unpaid_only') && /مسدد/.test(question) && { unpaid_only: true }),
    ...(period && { period }),
  })
}

/**
 * The pattern is greedy, so the last leading word counts: "سعر المنتج شاي اخضر" gives "شاي اخضر".
 * Without such a word the last two words are taken.
 */
const nameIn = (question: string) => BEFORE_NAME.exec(question)?.[1] ?? question.split(/\s+/).slice(-2).join(' ')

/** The interface context tells which record "this one" is. */
function recordOnScreen(messages: ModelMessage[]): number | undefined {
  // Fits only JSON without spaces in which id is the record's first key.
  const found = /"record":\{"id":(\d+)/.exec(messages[0]?.content ?? '')
  return found ? Number(found[1]) : undefined
}

function firstRecord(data: Fields): Fields | undefined {
  // With empty rows there is no record; data itself counts as one only when it has no rows.
  const first = Array.isArray(data.rows) ? data.rows[0] : data
  return isRecord(first) ? first : undefined
}

function draftOf(question: string, { product_id }: Fields): Fields | undefined {
  if (!product_id) return undefined
  // The first number in the question is the quantity, or 1 without any: "تحويل 5" drafts a
  // transfer of 5.
  const quantity = Number(/\d+/.exec(question)?.[0] ?? 1)
  const kind = chosen(DRAFTS, question) ?? 'sale'
  return { kind, title: 'مسودة للمراجعة', fields: { items: [{ product_id, quantity }] } }
}

function sayFigures({ success, source, data, error }: Result): Answer {
  if (!success || !data) return say(`ما كدرت أقرأ البيانات: ${error ?? 'النتيجة أطول من ذاكرتي'}`)
  const record = firstRecord(data)
  // Figures at the top come first, then totals, the current period and the first row. When the
  // record is data itself it is left out here, or its figures would be said twice.
  const parts = [data, data.totals, data.current, record === data ? undefined : record].filter(isRecord)
  // Ids are no figures: "id" and "customer_id" are skipped, while "paid" stays because no
  // underscore stands before its "id".
  const figures = parts
    .flatMap(Object.entries)
    .flatMap(([key, value]) => (typeof value === 'number' && !/(?:^|_)id$/.test(key) ? [value] : []))
    .slice(0, 6)
    .map((value) => value.toLocaleString('en-US'))
  const name = record?.name ?? record?.customer ?? record?.label
  const subject = typeof name === 'string' ? `${source} (${name})` : source
  return say(figures.length ? `${subject}: ${figures.join('، ')}.` : `${source}: ماكو نتائج.`)
}
