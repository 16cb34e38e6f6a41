import { readdir, readFile } from 'node:fs/promises'
import { join } from 'node:path'
import { afterAll, afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import type { Turn } from '../../dev/runtime/localRuntime'
import { askAssistant, cancelAssistant } from '../../src/assistant/engine/askAssistant'
import { AssistantStore, conversationScope } from '../../src/navigation/assistantStore'
import { SessionStore } from '../../src/state/session'
import { createAssistantWorld } from './assistantWorld'

let world: Awaited<ReturnType<typeof createAssistantWorld>>
let logged: unknown[][]
beforeAll(async () => {
  world = await createAssistantWorld()
})
afterAll(() => world.close())
beforeEach(async () => {
  logged = []
  for (const method of ['log', 'info', 'warn', 'error'] as const) {
    vi.spyOn(console, method).mockImplementation((...line) => void logged.push(line))
  }
  await world.signIn('zainab.k')
  await world.configure()
  world.begin()
})
afterEach(() => {
  vi.restoreAllMocks()
  world.server.clearFaults()
})

const call = (name: string, given: unknown = {}) => ({ name, arguments: given })
const chats = () => world.runtime.received.filter(({ path }) => /chat/.test(path)).map(({ body }) => JSON.parse(body))
/** What the model was told of its calls, in their order. */
const toolResults = () =>
  chats()
    .at(-1)
    .messages.flatMap((message: { role: string; content: string }) =>
      message.role === 'tool' ? [JSON.parse(message.content)] : [],
    )

const UNREADABLE = 'الخدمة لم ترجع رداً صالحاً. تحقق من نوع الخدمة والمنفذ.'
const NO_ANSWER = 'لم يرجع النموذج إجابة مكتملة. جرّب سؤالاً أقصر أو نموذجاً مناسباً للأدوات.'
const STATUS = (status: number) => `الخدمة المحلية أعادت خطأ ${status}. تحقق من تحميل النموذج ودعم الأدوات والصور.`
const sales = call('get_daily_sales')

const FAULTS: [string, Turn[], { answer?: string; error?: string }][] = [
  ['split letters', [{ text: ['المبيعات ', 'زينة'], trouble: 'split letters' }], { answer: 'المبيعات زينة' }],
  ['a cut stream', [{ text: ['نصف'], trouble: 'cut' }], { error: 'انقطع اتصال خدمة الذكاء المحلية' }],
  ['an error of its own', [{ status: 500 }], { error: STATUS(500) }],
  ['a redirect', [{ trouble: 'redirect' }], { error: STATUS(307) }],
  ['broken JSON', [{ trouble: 'broken JSON' }], { error: UNREADABLE }],
  ['an endless answer', [{ trouble: 'endless' }], { error: 'رد النموذج أكبر من الحد المسموح' }],
  ['seven calls at once', [{ calls: Array(7).fill(sales) }], { error: UNREADABLE }],
  ['arguments that are no object', [{ calls: [call('get_daily_sales', '[1]')] }, { text: ['تم'] }], { answer: 'تم' }],
  ['only thoughts', [{ text: ['<think>', 'سر', '</think>'] }], { answer: NO_ANSWER }],
  ['an unoffered tool', [{ calls: [call('constructor')] }, { text: ['تم'] }], { answer: 'تم' }],
  [
    'the same tool for ever',
    Array(5).fill({ calls: [sales] }),
    { error: 'وصلنا لحد خطوات الأدوات. قسّم الطلب أو زِد الحد من الإعدادات.' },
  ],
  [
    'more readings than one question may have',
    Array(3).fill({ calls: Array(6).fill(sales) }),
    { error: 'وصلنا إلى حد قراءات السؤال. قسّم الطلب إلى أسئلة أصغر.' },
  ],
]

test.each(['ollama', 'lmstudio'] as const)(
  '%s: whatever goes wrong, the next question is answered',
  async (provider) => {
    await world.configure({ provider, contextTokens: 16_384 })
    for (const [fault, turns, { answer, error = '' }] of FAULTS) {
      world.begin()
      world.runtime.next(...turns)
      const reply = await world.ask('شكد مبيعات اليوم؟')
      expect([fault, reply]).toMatchObject([fault, { error, busy: false, streaming: '' }])
      expect([fault, reply.answer?.text]).toEqual([fault, answer])
      expect([fault, (await world.ask('شكد مبيعات اليوم؟')).answer?.text]).toEqual([fault, expect.stringMatching(/\d/)])
    }
    world.runtime.next({ trouble: 'error' })
    expect(await world.ask('شكد مبيعات اليوم؟')).toMatchObject(
      provider === 'ollama' ? { error: UNREADABLE } : { answer: { text: NO_ANSWER } },
    )
  },
)

test('silence ends with the time-out; a model that keeps writing may take longer', async () => {
  await world.configure({ timeoutSeconds: 30 })
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  try {
    const atRuntime = () => vi.waitUntil(() => chats().length > 0)
    world.runtime.next({ trouble: 'silence' })
    const silent = world.ask('شكد مبيعات اليوم؟')
    await atRuntime()
    await vi.advanceTimersByTimeAsync(30_000)
    expect((await silent).error).toMatch('انتهت مهلة النموذج المحلي')

    world.begin()
    let write = () => {}
    const wait = () => new Promise<void>((resolve) => (write = resolve))
    world.runtime.next({ text: ['واحد ', 'اثنين ', 'ثلاثة'], wait })
    const slow = world.ask('شكد مبيعات اليوم؟')
    await atRuntime()
    for (const written of ['واحد', 'اثنين', 'ثلاثة']) {
      await vi.advanceTimersByTimeAsync(20_000)
      write()
      await vi.waitUntil(() => {
        const { streaming, messages } = AssistantStore.getState()
        return `${streaming}${messages.at(-1)?.text}`.includes(written)
      })
    }
    expect((await slow).answer?.text).toBe('واحد اثنين ثلاثة')
  } finally {
    vi.useRealTimers()
  }
})

test('the token reaches its own endpoint only, and nothing of a question is logged', async () => {
  const token = 'secret-token-1'
  world.runtime.token = token
  expect((await world.ask('شكد مبيعات اليوم؟')).error).toMatch('الخدمة المحلية تطلب رمز وصول')
  await world.configure({}, token)
  expect((await world.ask('شكد مبيعات اليوم؟')).answer).toBeDefined()
  expect(world.runtime.received.at(-1)?.authorization).toBe(`Bearer ${token}`)
  await world.configure({ provider: 'lmstudio' })
  expect(AssistantStore.getState().hasToken).toBe(false)
  expect((await world.ask('شكد مبيعات اليوم؟')).error).toMatch('الخدمة المحلية تطلب رمز وصول')
  expect(world.runtime.received.at(-1)?.authorization).toBeUndefined()
  await world.configure({ speech: true })
  expect(await world.bridge.transcribe({ data: new Uint8Array(60), type: 'audio/wav' })).toBe('شكد مبيعات اليوم')
  expect(world.runtime.received.at(-1)?.authorization).toBeUndefined()
  world.runtime.token = ''

  expect(JSON.stringify(world.server.received())).not.toContain(token)
  expect(JSON.stringify(logged)).not.toMatch(/secret-token|مبيعات/)
  for (const file of await readdir(world.folder)) {
    expect(await readFile(join(world.folder, file), 'utf8')).not.toContain(token)
  }
})

test('an image goes to the runtime with its question, and to nobody else', async () => {
  expect((await world.ask('جهز فاتورة شراء', 'QUJD')).error).toBe('فعّل دعم الصور واختر نموذج رؤية محلياً')
  await world.configure({ vision: true, serverFallback: true })
  expect((await world.ask('جهز فاتورة شراء', 'QUJD')).answer?.text).toMatch('الصورة')
  const [{ messages, tools }] = chats()
  expect(messages.at(-1).images).toEqual(['QUJD'])
  expect(tools.map((tool: { function: { name: string } }) => tool.function.name)).toEqual(
    expect.arrayContaining(['kestav_prepare', 'search_products', 'search_supplier']),
  )
  await world.configure({ vision: true, serverFallback: true, model: 'absent' })
  expect((await world.ask('شنو هذا؟', 'QUJD')).error).toMatch('النموذج غير مثبت محلياً')
  expect(world.server.received('/kestav-ai/api/desktop/chat')).toEqual([])
})

test('the server’s assistant is asked only where the user wants that', async () => {
  const asked = () => world.server.received('/kestav-ai/api/desktop/chat').length
  const before = asked()
  await world.configure({ model: 'absent' })
  expect((await world.ask('شكد مبيعات اليوم؟')).error).toMatch('النموذج غير مثبت محلياً')
  await world.configure({ enabled: false })
  expect((await world.ask('شلون أضيف عميل؟')).answer).toMatchObject({
    guides: expect.arrayContaining(['customer-create']),
  })
  expect(asked()).toBe(before)
  for (const settings of [{ enabled: false }, { model: 'absent' }, { port: 1_024 }]) {
    await world.configure({ ...settings, serverFallback: true })
    expect((await world.ask('شكد مبيعات اليوم؟')).answer).toMatchObject({
      via: 'server',
      text: expect.stringMatching(/د\.ع/),
    })
  }
  world.server.next('/kestav-ai/api/desktop/chat', { before: 500 })
  expect((await world.ask('شكد مبيعات اليوم؟')).error).toMatch('تعذر الوصول لمساعد خادم كيستاف')
})

test('records and drafts are only proposed, and only those that the question has shown', async () => {
  const openCustomer = call('kestav_open', { window: 'customers', title: 'الملف', entityId: 3 })
  const payment = call('kestav_prepare', {
    kind: 'supplier_payment',
    title: 'دفعة',
    fields: { supplier_id: 2, amount: 5 },
  })
  world.runtime.next(
    { calls: [openCustomer, call('get_customer_balance', { customer_id: 3 }), openCustomer, payment] },
    { text: [] },
  )
  const first = await world.ask('جهز دفعة ورصيد العميل')
  expect(toolResults()).toMatchObject([
    { success: false, error: 'السجل لم يُتحقق منه ضمن نتائج هذا السؤال' },
    { success: true, source: 'رصيد العميل' },
    { prepared: true, needs_user_click: true },
    { success: false, error: 'حدد السجل من نتائج البحث أو افتحه في نافذته أولاً' },
  ])
  expect(first.answer).toMatchObject({
    text: 'جهّزت المقترحات للمراجعة؛ اختر الإجراء المناسب أدناه.',
    proposals: [{ kind: 'open', title: 'الملف', target: { window: 'customers', entityId: 3 } }],
  })

  world.begin('suppliers', 2)
  world.runtime.next(
    { calls: [payment, call('kestav_prepare', { kind: 'sale', title: '', fields: { price: 1 } })] },
    {},
  )
  expect((await world.ask('جهز دفعة')).answer?.proposals).toEqual([
    { kind: 'prepare', title: 'دفعة', action: 'supplier_payment', fields: { supplier_id: 2, amount: 5 } },
  ])
  expect(toolResults()[1].error).toMatch('المسودة تتضمن حقولاً غير مدعومة')
  world.begin()
  const sale = await world.ask('جهز بيع 2 من منتج شاحن جداري سريع 20 واط')
  expect(sale.answer?.proposals).toMatchObject([
    { action: 'sale', fields: { items: [{ product_id: 1, quantity: 2 }] } },
  ])
})

test('a long conversation and a full offer of tools stay within the model’s memory', async () => {
  const long = 'كلام طويل عن المبيعات والأرباح. '.repeat(160)
  for (let turn = 0; turn < 8; turn++) {
    world.runtime.next({ calls: [call('get_receivables_summary', { limit: 50 })] }, { text: [long] })
    expect(await world.ask('شكد ديون العملاء؟ جهز ملخص')).toMatchObject({ error: '', answer: { text: long.trim() } })
  }
  // Two characters a token, less what is left for the answer; the application counts its own form of the request.
  for (const { messages } of chats()) expect(JSON.stringify(messages).length).toBeLessThan((8_192 - 1_600) * 2)
  await world.configure({ contextTokens: 2_048 })
  expect((await world.ask('شكد ديون العملاء؟')).error).toMatch('سياق السؤال أكبر من ذاكرة النموذج المحددة')
})

test('a stop or a change of account lets go of the question without a word', async () => {
  world.runtime.next({ trouble: 'silence' })
  const stopped = world.ask('شكد مبيعات اليوم؟')
  await vi.waitUntil(() => chats().length)
  await askAssistant('سؤال ثاني')
  expect(AssistantStore.getState().messages).toHaveLength(1)
  await cancelAssistant()
  expect(await stopped).toMatchObject({ answer: undefined, error: '', busy: false })

  let answerNow = () => {}
  const held = new Promise<void>((resolve) => (answerNow = resolve))
  world.begin()
  world.runtime.next({ text: ['جواب قديم'], wait: () => held })
  const overtaken = world.ask('شكد مبيعات اليوم؟')
  await vi.waitUntil(() => chats().length)
  await world.signIn('ali.h')
  AssistantStore.getState().reset(conversationScope())
  answerNow()
  expect(await overtaken).toMatchObject({ answer: undefined, error: '' })
  expect(AssistantStore.getState().messages).toEqual([])
})

test('an account without the data tools can still ask, and stays signed in for its saves', async () => {
  const sessions = () => world.server.received('/api/v1/desktop/auth/session').length
  const before = sessions()
  world.server.next('/kestav-ai/api/desktop/tools', { before: 403 })
  expect((await world.ask('شكد مبيعات اليوم؟')).answer?.text).toMatch('نموذج تجريبي')
  // The host keeps commands again once the session is confirmed.
  expect(sessions()).toBe(before + 1)
  // One tool that the host would refuse must not spoil the others.
  const odd = { name: 'get_odd', description: 'x'.repeat(2_501), parameters: {} }
  const help = { name: 'kestav_help', description: '', parameters: {} }
  const body = { success: true, scope: 's', read_only: true, tools: [odd, help] }
  world.server.next('/kestav-ai/api/desktop/tools', { answer: { status: 200, body } })
  expect(await world.ask('شكد مبيعات اليوم؟')).toMatchObject({ error: '', answer: {} })
  const names = chats()
    .at(-1)
    .tools.map((tool: { function: { name: string } }) => tool.function.name)
  expect(names).toEqual(['kestav_help', 'kestav_open'])
})

test('a conversation is kept only when wanted, unreadable on disk, and for one account', async () => {
  const historyFiles = async () => (await readdir(world.folder)).filter((file) => file.startsWith('assistant-history-'))
  const learnScope = async () => {
    const { scope, rows } = await world.bridge.historyLoad()
    AssistantStore.setState({ vaultScope: scope })
    return rows
  }
  await learnScope()
  await world.ask('شكد مبيعات اليوم؟')
  expect(await historyFiles()).toEqual([])

  await world.configure({ remember: true })
  await world.ask('شكد مبيعات اليوم؟')
  const [file = ''] = await historyFiles()
  expect(await readFile(join(world.folder, file), 'utf8')).not.toContain('مبيعات')
  expect((await learnScope()).map((row) => row.role)).toEqual(['user', 'assistant', 'user', 'assistant'])

  await world.signIn('ali.h')
  expect(SessionStore.getState().session?.user.username).toBe('ali.h')
  // The page still holds the former user's name for the conversation.
  expect((await world.ask('شكد مبيعات اليوم؟')).error).toMatch('تعذر حفظ المحادثة المشفرة')
  expect(await learnScope()).toEqual([])
  expect(await historyFiles()).toHaveLength(1)
})
