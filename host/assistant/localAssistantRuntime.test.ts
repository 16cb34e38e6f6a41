/*
 * Drives the assistant's client functions against an HTTP test server instead of mocks, so that
 * request bodies, chunk boundaries and status codes are put to the test as well. One server serves
 * the whole run: it answers the model list itself and hands any other request to `answer`, which a
 * test sets to script the runtime's behaviour. What was sent can be read back from `received`.
 * Settings are built anew before each test, so a test may change them freely. The collector for
 * OpenAI-style streams is also fed by hand, without the server.
 */
import type { IncomingMessage, ServerResponse } from 'node:http'
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest'
import { type LocalAssistantSettings, localAssistantSettingsSchema, SPEECH_PROMPT } from '../../shared/localAssistant'
import { testServer } from '../../test/host/testDesktop'
import {
  chatLocalAssistant,
  openAiCollector,
  probeLocalAssistant,
  transcribeLocal,
  warmLocalAssistant,
} from './localAssistantRuntime'

const MODEL = 'test-model:7b'
let server: Awaited<ReturnType<typeof testServer>>
let settings: LocalAssistantSettings
/**
 * Not reset between tests, so a test whose request gets past the model list has to set its own.
 */
let answer: (request: IncomingMessage, response: ServerResponse, body: string) => unknown
const received: { url?: string; body: string }[] = []
beforeAll(async () => {
  server = await testServer(async (request, response) => {
    const chunks: Buffer[] = []
    for await (const chunk of request) chunks.push(chunk)
    const body = Buffer.concat(chunks).toString('utf8')
    received.push({ url: request.url, body })
    // Answered here because a chat with Ollama first checks that the model is installed. A test's
    // `answer` then sees just the exchange that the test is about.
    if (request.url === '/api/tags') response.end(JSON.stringify({ models: [{ name: MODEL }] }))
    else answer(request, response, body)
  })
})
afterAll(() => server.close())
beforeEach(() => {
  // Emptied in place, because the server's handler keeps pushing to this same array.
  received.length = 0
  const port = Number(new URL(server.url).port)
  // Chat and speech share one port here, so the one server stands for both services.
  settings = localAssistantSettingsSchema.parse({ enabled: true, speech: true, model: MODEL, port, speechPort: port })
})

const question = { messages: [{ role: 'user', content: 'شكد المبيعات؟' }], tools: [] } as const
function ask(chat: object = question, signal?: AbortSignal) {
  const pieces: string[] = []
  // What a test gives replaces the default question field by field. The cast lets it pass objects
  // that are looser than the declared type.
  const full = { ...question, ...chat } as unknown as Parameters<typeof chatLocalAssistant>[1]
  return chatLocalAssistant(settings, full, { signal }, (text) => pieces.push(text)).then((reply) => ({
    ...reply,
    pieces,
  }))
}
const lines = (...records: unknown[]) => records.map((record) => `${JSON.stringify(record)}\n`).join('')

test('an answer arrives piece by piece, its letters whole', async () => {
  answer = (_, response) => {
    const text = Buffer.from(
      lines(
        { message: { content: 'المبيعات ' } },
        { message: { content: '٥', tool_calls: [{ function: { name: 'sales', arguments: { day: 1 } } }] } },
        { done: true, prompt_eval_count: 7, eval_count: 3 },
      ),
    )
    // `indexOf` on a buffer counts bytes, and each of these Arabic letters takes two in UTF-8. One
    // byte past the start of a letter therefore cuts that letter in half.
    const middle = text.indexOf('يعات') + 1
    response.write(text.subarray(0, middle))
    // The pause lets the first half arrive as a chunk of its own; sent together, the halves could
    // reach the client already joined.
    setTimeout(() => response.end(text.subarray(middle)), 20)
  }
  const reply = await ask()
  expect(reply).toMatchObject({ pieces: ['المبيعات ', '٥'], inputTokens: 7, outputTokens: 3 })
  // The runtime gave the call no id, so one is made from its position, 0, and eight random hex
  // digits. The arguments come as an object and leave as JSON text.
  expect(reply.message).toEqual({
    role: 'assistant',
    content: 'المبيعات ٥',
    tool_calls: [
      {
        id: expect.stringMatching(/^local-0-[0-9a-f]{8}$/),
        type: 'function',
        function: { name: 'sales', arguments: '{"day":1}' },
      },
    ],
  })
})

test('the conversation is told in the runtime’s own words', async () => {
  answer = (_, response) => response.end(lines({ done: true }))
  const call = { id: 'a', type: 'function', function: { name: 'sales', arguments: 'not json' } }
  await ask({
    messages: [
      { role: 'assistant', content: '', tool_calls: [call] },
      { role: 'tool', content: '{}', tool_call_id: 'a' },
    ],
    tools: [{ name: 'sales', description: '', parameters: {} }],
  })
  const body = JSON.parse(received.at(-1)?.body ?? '')
  // Ollama's form carries no call ids. The answer to call `a` names the tool instead, found
  // through the earlier message, and arguments that cannot be parsed become an empty object.
  expect(body.messages).toEqual([
    { role: 'assistant', content: '', tool_calls: [{ function: { name: 'sales', arguments: {} } }] },
    { role: 'tool', content: '{}', tool_name: 'sales' },
  ])
  expect(body.tools).toHaveLength(1)
  // Switched off, tools must vanish from the request altogether; an empty list would fail this
  // check.
  settings.tools = false
  await ask({ tools: [{ name: 'sales', description: '', parameters: {} }] })
  expect(JSON.parse(received.at(-1)?.body ?? '')).not.toHaveProperty('tools')
})

test('calls in pieces are put together', () => {
  const collector = openAiCollector(() => {})
  const piece = (index: number, called: object, id?: string) =>
    collector.line(
      `data: ${JSON.stringify({ choices: [{ delta: { tool_calls: [{ index, id, function: called }] } }] })}`,
    )
  // Index 1 arrives before index 0, and the second piece of index 0 has no id. The result must
  // still be ordered by index, keep the id `a` and join the two argument texts. Call `b` gets no
  // arguments at all, which must read as `{}`.
  piece(1, { name: 'stock' }, 'b')
  piece(0, { name: 'sales', arguments: '{"q"' }, 'a')
  piece(0, { arguments: ':1}' })
  // An event name, a usage report without choices and the end marker: none of them may throw or
  // disturb the calls gathered so far.
  collector.line('event: x')
  collector.line('data: {"choices":[],"usage":{"prompt_tokens":4}}')
  collector.line('data: [DONE]')
  expect(collector.result()).toEqual({
    content: '',
    usage: { inputTokens: 4 },
    toolCalls: [
      { id: 'a', function: { name: 'sales', arguments: '{"q":1}' } },
      { id: 'b', function: { name: 'stock', arguments: '{}' } },
    ],
  })
})

const UNREADABLE = 'الخدمة لم ترجع رداً صالحاً. تحقق من نوع الخدمة والمنفذ.'
// Each row holds the test's name, the server's behaviour and a text that the error message must
// contain. The redirect must be reported, not followed. 5 MiB exceeds the reply limit of 4 MiB,
// and seven calls exceed the limit of six. The runtime's own `out of memory` is replaced by the
// general message.
test.each<[string, typeof answer, string]>([
  [
    'wants a token',
    (_, response) => response.writeHead(401).end(),
    'الخدمة المحلية تطلب رمز وصول. أضفه في إعدادات المساعد.',
  ],
  [
    'sends the request elsewhere',
    (_, response) => response.writeHead(307, { location: 'http://127.0.0.1:1/' }).end(),
    'الخدمة المحلية أعادت خطأ 307. تحقق من تحميل النموذج ودعم الأدوات والصور.',
  ],
  ['breaks off', (_, response) => response.write('{', () => response.destroy()), 'انقطع اتصال خدمة الذكاء المحلية'],
  ['talks nonsense', (_, response) => response.end('hello\n'), UNREADABLE],
  ['reports an error', (_, response) => response.end(lines({ error: 'out of memory' })), UNREADABLE],
  ['never stops', (_, response) => response.end(Buffer.alloc(5 * 1024 * 1024, 'x')), 'رد النموذج أكبر من الحد المسموح'],
  [
    'asks for seven tools',
    (_, response) =>
      response.end(lines({ message: { tool_calls: Array(7).fill({ function: { name: 'a', arguments: {} } }) } })),
    UNREADABLE,
  ],
])('a runtime that %s is reported in Arabic', async (_, behaviour, text) => {
  answer = behaviour
  await expect(ask()).rejects.toThrow(text)
})

test('a question can be stopped, and is not sent where it makes no sense', async () => {
  const stop = new AbortController()
  answer = (_, response) => {
    response.write(lines({ message: { content: 'أ' } }))
    // Aborted from inside the handler, when the request is surely under way. The reply is never
    // ended, so the rejection has to come from the abort.
    stop.abort()
  }
  await expect(ask(question, stop.signal)).rejects.toThrow('تم إيقاف الإجابة')
  await expect(ask({ messages: [{ role: 'user', content: '', images: ['AA'] }] })).rejects.toThrow('فعّل دعم الصور')
  // A cached list that lacks the model does not settle the matter: the runtime is asked again
  // before the refusal.
  settings.model = 'absent'
  await expect(ask()).rejects.toThrow('النموذج غير مثبت محلياً')
  settings.enabled = false
  await expect(ask()).rejects.toThrow('فعّل المساعد واختر نموذجاً من الإعدادات أولاً')
  // Warming with the assistant switched off resolves quietly, where a chat rejects.
  await warmLocalAssistant(settings, {})
  settings.port = 1024
  await expect(probeLocalAssistant({ settings })).rejects.toThrow('تعذر الاتصال بالخدمة المحلية')
})

test('only models of the runtime’s own machine are offered', async () => {
  settings.provider = 'lmstudio'
  // The second `a` is a duplicate, `b:cloud` counts as a cloud model, `c` has a remote host and
  // the last entry has no name. `cloudy` stays, since the word alone does not make a cloud model.
  const entries = [{ id: 'a' }, { id: 'a' }, { id: 'b:cloud' }, { name: 'c', remote_host: 'x' }, { id: 'cloudy' }, {}]
  answer = (request, response) => response.end(JSON.stringify({ data: entries, token: request.headers.authorization }))
  expect(await probeLocalAssistant({ settings, token: 'secret' })).toMatchObject({
    models: ['a', 'cloudy'],
    hasToken: true,
  })
})

test('a recording becomes plain text', async () => {
  // Outer and doubled blanks must go, and the Arabic digit ٣ must come out as 3.
  answer = (_, response) => response.end(JSON.stringify({ text: ' شكد  مبيعات ٣ أيام \n' }))
  const recording = { data: new Uint8Array(45), type: 'audio/wav' } as const
  expect(await transcribeLocal(settings, recording, {})).toBe('شكد مبيعات 3 أيام')
  expect(received.at(-1)?.url).toBe('/inference')
  expect(received.at(-1)?.body).toContain(SPEECH_PROMPT)
  settings.speech = false
  await expect(transcribeLocal(settings, recording, {})).rejects.toThrow('فعّل خدمة التفريغ الصوتي المحلية من الإعدادات')
})
