/*
 * Talks to a model runtime over HTTP: it lists the models, loads one, streams chat answers and has
 * recordings transcribed. Every exchange goes through `send`, which bounds time and size and turns
 * failures into messages for the user. On top of it, `localRequest` gathers one JSON reply and
 * `localStream` cuts a reply into lines. A chat checks its settings, and for Ollama the installed
 * models, then feeds the lines to a collector for the provider's format and checks the result
 * against schemas. The lists of installed models are the one state kept between calls.
 */
import { randomBytes } from 'node:crypto'
import { request as httpRequest } from 'node:http'
import { z } from 'zod'
import type { TranscriptionInput } from '../../shared/ipc'
import {
  isCloudModel,
  type LocalAssistantSettings,
  type LocalChatReply,
  type LocalMessage,
  type LocalProbeResult,
  localAssistantSettingsSchema,
  type localChatSchema,
  localMessageSchema,
  type localProbeSchema,
  normalizeTranscript,
  SPEECH_PROMPT,
} from '../../shared/localAssistant'

/**
 * `send` checks against this list at run time too, because the type made from it is gone by then.
 * A new path has to be added here first.
 */
const ENDPOINTS = ['/api/tags', '/api/chat', '/v1/models', '/v1/chat/completions', '/inference'] as const
type Endpoint = (typeof ENDPOINTS)[number]

/** A runaway model must not fill the memory. */
const REPLY_LIMIT = 4 * 1024 * 1024
const PROBE_SECONDS = 30
const MODELS_FRESH_MS = 60_000
/**
 * Caps the length of an answer; sent as `num_predict` to Ollama and as `max_tokens` to the others.
 */
const ANSWER_TOKENS = 1_600

const UNREADABLE = 'الخدمة لم ترجع رداً صالحاً. تحقق من نوع الخدمة والمنفذ.'
const BROKEN = 'انقطع اتصال خدمة الذكاء المحلية'
const STOPPED = 'تم إيقاف الإجابة'

/** Credentials and the way to stop, which every operation takes. */
type Access = { token?: string; signal?: AbortSignal }
/**
 * `body` also decides the method: POST with one, GET without.
 */
type Outgoing = Access & { body?: Uint8Array; contentType?: string; accept?: string; streams?: boolean }

/**
 * One exchange with the runtime. Plain `node:http`: `fetch` would follow a redirect with the token to any machine.
 * A stream may take as long as it keeps sending; any other reply has `timeoutSeconds` in all.
 */
function send(
  settings: LocalAssistantSettings,
  endpoint: Endpoint,
  { body, contentType = 'application/json', accept = 'application/json', token, signal, streams }: Outgoing,
  receive: (chunk: Buffer) => void,
): Promise<void> {
  // Parsed again for each exchange, since callers pass altered copies, such as the probe with its
  // own timeout and the transcription with the speech port.
  const { host, port, timeoutSeconds } = localAssistantSettingsSchema.parse(settings)
  // This function is not async, so these checks throw at once. Both callers await it inside an
  // async function, which turns the throw into a rejection.
  if (!ENDPOINTS.includes(endpoint)) throw new Error('مسار خدمة الذكاء غير مسموح')
  // A signal that was aborted earlier fires no further `abort` event, so the listener below would
  // miss it.
  if (signal?.aborted) throw new Error(STOPPED)
  return new Promise((resolve, reject) => {
    const request = httpRequest({
      host,
      port,
      path: endpoint,
      method: body ? 'POST' : 'GET',
      headers: {
        Accept: accept,
        ...(body && { 'Content-Type': contentType, 'Content-Length': body.byteLength }),
        ...(token && { Authorization: `Bearer ${token}` }),
      },
    })

    // The one way out of the exchange, for success and failure alike. It may run more than once,
    // as destroying the request can raise further error events; the promise keeps its first
    // outcome, so later calls change nothing. `timer` and `stop` are declared below, which works
    // because nothing calls this before they are set.
    function settle(problem?: string | Error): void {
      clearTimeout(timer)
      signal?.removeEventListener('abort', stop)
      if (!problem) resolve()
      else {
        // Rejecting comes before destroying, so that the caller sees the real cause and not the
        // connection error that may follow.
        reject(typeof problem === 'string' ? new Error(problem) : problem)
        request.destroy()
      }
    }
    const stop = () => settle(STOPPED)
    // Starts before the connection is made. Even a stream must therefore connect, load its model
    // and send its first bytes within `timeoutSeconds`.
    const timer = setTimeout(
      () => settle('انتهت مهلة النموذج المحلي. جرّب نموذجاً أخف أو زِد المهلة من الإعدادات.'),
      timeoutSeconds * 1000,
    )
    signal?.addEventListener('abort', stop)

    request.on('error', () =>
      settle('تعذر الاتصال بالخدمة المحلية. شغّل Ollama أو خادم LM Studio وافحص العنوان والمنفذ.'),
    )
    request.on('response', (reply) => {
      let size = 0
      reply.on('data', (chunk: Buffer) => {
        // Starts the full time again with each chunk. With a timeout of 60 seconds, a stream that
        // sends something every 50 goes on until the size limit ends it.
        if (streams) timer.refresh()
        // Counts raw bytes over the whole reply, so the JSON around a streamed text counts too. It
        // stands before the status check so that an error page is bounded as well.
        size += chunk.length
        if (size > REPLY_LIMIT) return settle('رد النموذج أكبر من الحد المسموح')
        // The body of a failed reply is read and dropped. It has to be consumed for `end` to come,
        // which then reports the status.
        if (reply.statusCode !== 200) return undefined
        // `receive` runs the callers' parsing and, for a chat, `onText`. A throw inside an event
        // handler would not reject the promise by itself.
        try {
          return receive(chunk)
        } catch (error) {
          return settle(error as Error)
        }
      })
      // No problem text, as for status 200, means success to `settle`.
      reply.on('end', () => settle(statusProblem(reply.statusCode)))
      // A connection lost midway ends here instead of in `end`, so half an answer is not taken for
      // a whole one.
      reply.on('error', () => settle(BROKEN))
    })
    request.end(body)
  })
}

/**
 * Success is 200 alone. A redirect counts as an error like the rest: 307 gives the message with
 * that number in it.
 */
function statusProblem(status: number | undefined): string | undefined {
  if (status === 200) return undefined
  if (status === 401 || status === 403) return 'الخدمة المحلية تطلب رمز وصول. أضفه في إعدادات المساعد.'
  return `الخدمة المحلية أعادت خطأ ${status ?? 'غير معروف'}. تحقق من تحميل النموذج ودعم الأدوات والصور.`
}

async function localRequest(
  settings: LocalAssistantSettings,
  endpoint: Endpoint,
  outgoing: Outgoing = {},
): Promise<unknown> {
  const chunks: Buffer[] = []
  await send(settings, endpoint, outgoing, (chunk) => chunks.push(chunk))
  try {
    // Joined before decoding, because a chunk may end in the middle of a letter's bytes.
    return JSON.parse(Buffer.concat(chunks).toString('utf8'))
  } catch {
    throw new Error('الخدمة لم ترجع JSON صالحاً. تحقق من نوع الخدمة والمنفذ.')
  }
}

/**
 * Bytes instead of text, so that `byteLength` gives the right `Content-Length` for Arabic, whose
 * letters take more than one byte each.
 */
const json = (value: unknown): Uint8Array => Buffer.from(JSON.stringify(value))

/** Hands on every line of the reply as it is complete, without the blanks around it. */
async function localStream(
  settings: LocalAssistantSettings,
  endpoint: Endpoint,
  body: unknown,
  access: Access,
  consume: (line: string) => void,
): Promise<void> {
  // With `stream: true` it holds back the bytes of a letter cut by a chunk boundary until the next
  // chunk completes it.
  const decoder = new TextDecoder()
  let rest = ''
  // `rest` holds the line that is still open. With `{"a"` in it, the text `:1}\n{"b"` completes
  // `{"a":1}`, hands that on and leaves `{"b"` open. Text without a line break just makes `rest`
  // longer.
  function feed(text: string): void {
    const [end = '', ...further] = text.split('\n')
    rest += end
    for (const start of further) {
      readable(rest)
      rest = start
    }
  }
  // Whatever `consume` throws becomes the one general message: broken JSON, a schema mismatch, an
  // error that the runtime reported, and also an exception from `onText`, which runs inside it.
  function readable(line: string): void {
    try {
      if (line.trim()) consume(line.trim())
    } catch {
      throw new Error(UNREADABLE)
    }
  }
  const accept = 'application/x-ndjson, text/event-stream, application/json'
  await send(settings, endpoint, { ...access, body: json(body), accept, streams: true }, (chunk) =>
    feed(decoder.decode(chunk, { stream: true })),
  )
  // The last line may lack its line break, and the final `decode()` gives out bytes still held
  // back. If nothing is left, `readable` skips the blank.
  readable(rest + decoder.decode())
}

/** A reply of the right status whose content makes no sense is the runtime's fault, said in the user's language. */
function understood<T extends z.ZodType>(schema: T, reply: unknown): z.output<T> {
  const result = schema.safeParse(reply)
  if (!result.success) throw new Error(UNREADABLE)
  return result.data
}

/**
 * Takes a value of any type or none, so that one oddly typed field does not fail the whole reply.
 */
const anything = z.unknown().optional()
const modelEntry = z.object({ name: anything, id: anything, remote_host: anything, remote_model: anything })
/**
 * Ollama lists its models under `models`, OpenAI-style servers under `data`. The union tries them
 * in this order, so a reply with both is read by `models`.
 */
const modelList = z.union([z.object({ models: z.array(modelEntry) }), z.object({ data: z.array(modelEntry) })])

/** The models that the runtime has on its own machine. */
export async function probeLocalAssistant(
  { settings, token }: z.output<typeof localProbeSchema>,
  signal?: AbortSignal,
): Promise<LocalProbeResult> {
  const { host, provider } = settings
  // The probe has a time limit of its own, whatever the settings allow for answers.
  const reply = await localRequest(
    { ...settings, timeoutSeconds: PROBE_SECONDS },
    provider === 'ollama' ? '/api/tags' : '/v1/models',
    { token, signal },
  )
  const list = understood(modelList, reply)
  // Drops entries that point to another machine, by their remote fields or by a name that
  // `isCloudModel` recognises. OpenAI-style entries are named by `id`, hence the fallback. A name
  // that is no text or longer than 200 characters is left out without an error.
  const names = ('models' in list ? list.models : list.data)
    .filter((entry) => !entry.remote_host && !entry.remote_model)
    .map((entry) => entry.name ?? entry.id)
    .filter((name): name is string => typeof name === 'string' && name.length <= 200 && !isCloudModel(name))
  // Duplicates go before the cut to 100, so they take up no places.
  return { models: [...new Set(names)].slice(0, 100), host, provider, hasToken: Boolean(token) }
}

/**
 * The last list of each runtime, by host and port. It is shared by all calls and lives as long as
 * the process.
 */
const installedModels = new Map<string, { models: string[]; at: number }>()

async function assertInstalled(settings: LocalAssistantSettings, { token, signal }: Access): Promise<void> {
  const key = `${settings.host}:${settings.port}`
  const known = installedModels.get(key)
  // A fresh list can confirm a model but not rule one out: if the model is absent, the runtime is
  // asked again, so a model installed a moment ago can be used at once. A removed model still
  // passes here until the entry is a minute old.
  if (known && Date.now() - known.at < MODELS_FRESH_MS && known.models.includes(settings.model)) return
  const { models } = await probeLocalAssistant({ settings, token }, signal)
  installedModels.set(key, { models, at: Date.now() })
  if (!models.includes(settings.model)) {
    throw new Error('النموذج غير مثبت محلياً في Ollama أو يستخدم خدمة بعيدة. نزّل نموذجاً محلياً ثم اختره من فحص الاتصال.')
  }
}

/** Has the runtime load the model, so that the first answer does not wait for it. */
export async function warmLocalAssistant(settings: LocalAssistantSettings, access: Access): Promise<void> {
  const { enabled, model, provider } = settings
  if (!enabled || !model) return
  if (provider === 'ollama') {
    await assertInstalled(settings, access)
    // Without messages Ollama loads the model and generates nothing; `keep_alive` then keeps it in
    // memory for 30 minutes.
    await localRequest(settings, '/api/chat', { ...access, body: json({ model, messages: [], keep_alive: '30m' }) })
  } else {
    // No mere loading is asked for here, so the shortest question does the work, with one token as
    // the answer. `stream: false` matters because `localRequest` expects a single JSON document.
    const body = { model, messages: [{ role: 'user', content: '.' }], max_tokens: 1, stream: false }
    await localRequest(settings, '/v1/chat/completions', { ...access, body: json(body) })
  }
}

/** One turn of a conversation; `onText` gets the answer piece by piece as the model writes it. */
export async function chatLocalAssistant(
  settings: LocalAssistantSettings,
  { messages, tools }: z.output<typeof localChatSchema>,
  access: Access,
  onText: (text: string) => void,
): Promise<LocalChatReply> {
  const { enabled, provider, model, vision } = settings
  if (!enabled || !model) throw new Error('فعّل المساعد واختر نموذجاً من الإعدادات أولاً')
  // Looks through the whole conversation, not just the last message, so an image from an earlier
  // turn is refused too once vision is off.
  if (!vision && messages.some((message) => message.images?.length)) {
    throw new Error('فعّل دعم الصور واختر نموذج رؤية محلياً')
  }
  // Taken before the model check, so `durationMs` includes a probe if one is needed.
  const started = Date.now()
  if (provider === 'ollama') await assertInstalled(settings, access)

  // If nothing is offered, the length 0 spreads to nothing below and the request has no `tools`
  // key at all.
  const offered = settings.tools ? tools.map((declaration) => ({ type: 'function', function: declaration })) : []
  const common = { model, stream: true, ...(offered.length && { tools: offered }) }
  const collector = provider === 'ollama' ? ollamaCollector(onText) : openAiCollector(onText)
  if (provider === 'ollama') {
    const options = { temperature: 0.1, num_ctx: settings.contextTokens, num_predict: ANSWER_TOKENS }
    const body = { ...common, messages: ollamaMessages(messages), keep_alive: '30m', options }
    // `line` is handed over as a bare function, so a collector must keep its state in its closure
    // and not use `this`.
    await localStream(settings, '/api/chat', body, access, collector.line)
  } else {
    const body = { ...common, messages: messages.map(openAiMessage), temperature: 0.1, max_tokens: ANSWER_TOKENS }
    await localStream(settings, '/v1/chat/completions', body, access, collector.line)
  }

  const { content, toolCalls, usage } = collector.result()
  // Checked in two steps: `receivedCalls` judges what the model sent, then `localMessageSchema`
  // the finished message with its ids filled in.
  const message = understood(localMessageSchema, {
    role: 'assistant',
    content,
    ...(toolCalls.length && { tool_calls: understood(receivedCalls, toolCalls).map(identified) }),
  })
  return { message, durationMs: Date.now() - started, ...usage }
}

/**
 * Arguments come as text from OpenAI-style servers and as an object from Ollama; `identified`
 * makes text of both. More than six calls fail the whole answer instead of being cut.
 */
const receivedCalls = z
  .array(
    z.object({
      id: z.string().optional(),
      function: z.object({ name: z.string(), arguments: z.union([z.string(), z.record(z.string(), z.unknown())]) }),
    }),
  )
  .max(6)

/** Some runtimes give their calls no id, but the answers to them must name one. */
const identified = ({ id, function: called }: z.infer<typeof receivedCalls>[number], position: number) => ({
  id: id ?? `local-${position}-${randomBytes(4).toString('hex')}`,
  type: 'function',
  function: {
    name: called.name,
    arguments: typeof called.arguments === 'string' ? called.arguments : JSON.stringify(called.arguments),
  },
})

function ollamaMessages(messages: LocalMessage[]) {
  // Gathered from all messages, because the answer to a call stands in a later message than the
  // call. An answer to `a`, where call `a` went to `sales`, gets the tool name `sales`; an id
  // without a matching call is used as the name itself.
  const calls = messages.flatMap((message) => message.tool_calls ?? [])
  return messages.map(({ role, content, images, tool_call_id: id, tool_calls }) => ({
    role,
    content,
    ...(images && { images }),
    ...(id !== undefined && { tool_name: calls.find((call) => call.id === id)?.function.name ?? id }),
    ...(tool_calls && {
      tool_calls: tool_calls.map(({ function: { name, arguments: text } }) => ({
        function: { name, arguments: argumentRecord(text) },
      })),
    }),
  }))
}

/** What a model wrote as arguments need not be JSON; that call failed already and must not fail the conversation. */
function argumentRecord(text: string): unknown {
  // Valid JSON that is no object, such as `3` or `[1]`, ends in the empty object as well.
  try {
    return z.record(z.string(), z.unknown()).parse(JSON.parse(text))
  } catch {
    return {}
  }
}

/**
 * `images` is taken off in either case, and a filled list moves into `content` as JPEG data URLs.
 * The tool fields pass through unchanged, since messages are kept in this format already.
 */
const openAiMessage = ({ images, ...message }: LocalMessage) =>
  images?.length
    ? {
        ...message,
        content: [
          { type: 'text', text: message.content },
          ...images.map((image) => ({ type: 'image_url', image_url: { url: `data:image/jpeg;base64,${image}` } })),
        ],
      }
    : message

type Usage = { inputTokens?: number; outputTokens?: number }
/** Puts an answer together from the lines of its stream. */
type Collector = {
  /**
   * Takes one trimmed, non-blank line and throws if it cannot be read.
   */
  line(line: string): void
  result(): { content: string; toolCalls: unknown[]; usage: Usage }
}

/**
 * These three fall back instead of failing: wrong or missing text reads as empty, a list as empty
 * and a number as undefined. One odd field then costs itself and not the answer.
 */
const text = z.string().catch('')
const list = z.array(z.unknown()).catch([])
const count = z.number().optional().catch(undefined)

const ollamaLine = z.object({
  error: anything,
  message: z.object({ content: text, tool_calls: list }).optional().catch(undefined),
  done: anything,
  prompt_eval_count: count,
  eval_count: count,
})

function ollamaCollector(onText: (text: string) => void): Collector {
  let content = ''
  let usage: Usage = {}
  const toolCalls: unknown[] = []
  return {
    line(line) {
      const { error, message, done, prompt_eval_count, eval_count } = ollamaLine.parse(JSON.parse(line))
      // Ends the exchange at once; `localStream` puts its own message in place of this text.
      if (typeof error === 'string') throw new Error(error)
      if (message?.content) {
        content += message.content
        onText(message.content)
      }
      // Each entry is taken as a complete call, so nothing has to be merged here, unlike in
      // `openAiCollector`.
      toolCalls.push(...(message?.tool_calls ?? []))
      if (done === true) usage = { inputTokens: prompt_eval_count, outputTokens: eval_count }
    },
    result: () => ({ content, toolCalls, usage }),
  }
}

/**
 * A later piece often brings arguments alone. Its missing name reads as empty text, which leaves
 * the joined name as it was.
 */
const callPiece = z.object({
  index: count,
  id: z.string().optional().catch(undefined),
  function: z.object({ name: text, arguments: text }).catch({ name: '', arguments: '' }),
})
const openAiLine = z.object({
  choices: z
    .array(
      z.object({
        /** A piece of a streamed answer. */
        delta: z
          .object({ content: text, tool_calls: z.array(callPiece).catch([]) })
          .optional()
          .catch(undefined),
        /** A whole answer, from a runtime that does not stream. */
        message: z.object({ content: text, tool_calls: list }).optional().catch(undefined),
      }),
    )
    .catch([]),
  usage: z.object({ prompt_tokens: count, completion_tokens: count }).optional().catch(undefined),
})

/**
 * Reads both forms of an OpenAI-style reply: a stream, whose lines start with `data:`, and a whole
 * answer, which must stand on one line as JSON.
 */
export function openAiCollector(onText: (text: string) => void): Collector {
  let content = ''
  let usage: Usage = {}
  const whole: unknown[] = []
  /** Calls arrive in pieces that name the call they belong to. */
  const partial = new Map<number, { id?: string; name: string; arguments: string }>()
  return {
    line(line) {
      const isEvent = line.startsWith('data:')
      const data = isEvent ? line.slice('data:'.length).trim() : line
      // Other lines, such as `event: x`, carry no part of the answer and are passed over.
      if (data === '[DONE]' || (!isEvent && !line.startsWith('{'))) return
      const { choices, usage: reported } = openAiLine.parse(JSON.parse(data))
      const answer = isEvent ? choices[0]?.delta : choices[0]?.message
      // Independent of `answer`, because usage can come in a line whose `choices` is empty. A
      // later report replaces an earlier one.
      if (reported) usage = { inputTokens: reported.prompt_tokens, outputTokens: reported.completion_tokens }
      if (answer?.content) {
        content += answer.content
        onText(answer.content)
      }
      if (!isEvent) whole.push(...(choices[0]?.message?.tool_calls ?? []))
      for (const piece of (isEvent && choices[0]?.delta?.tool_calls) || []) {
        // A piece without an index starts a new call: with calls 0 and 1 gathered, it becomes 2.
        const index = piece.index ?? partial.size
        const call = partial.get(index) ?? { name: '', arguments: '' }
        // Name and arguments grow by joining, so `{"q"` and `:1}` make `{"q":1}`. The id stays
        // when a later piece brings none.
        partial.set(index, {
          id: piece.id ?? call.id,
          name: call.name + piece.function.name,
          arguments: call.arguments + piece.function.arguments,
        })
      }
    },
    result() {
      // A map keeps the order of arrival, so the calls are sorted by their index. A call that got
      // no arguments gets `{}`, which is valid JSON.
      const pieced = [...partial]
        .sort(([one], [other]) => one - other)
        .map(([, { id, name, arguments: given }]) => ({
          id,
          function: { name, arguments: given || '{}' },
        }))
      return { content, toolCalls: [...whole, ...pieced], usage }
    },
  }
}

/**
 * A longer text is refused as unreadable, not cut.
 */
const transcription = z.object({ text: z.string().max(16_000) })

export async function transcribeLocal(
  settings: LocalAssistantSettings,
  { data, type }: TranscriptionInput,
  access: Access,
): Promise<string> {
  if (!settings.enabled || !settings.speech) {
    throw new Error('فعّل خدمة التفريغ الصوتي المحلية من الإعدادات')
  }
  // Random, so that the boundary practically cannot occur within the recording.
  const boundary = `kestav-${randomBytes(12).toString('hex')}`
  // Leaves the part's headers open: `field` closes them with a blank line, while the file part
  // first adds its `Content-Type`.
  const part = (disposition: string) => `--${boundary}\r\nContent-Disposition: form-data; ${disposition}\r\n`
  const field = ([name, value]: [string, string]) => `${part(`name="${name}"`)}\r\n${value}\r\n`
  const extension = type === 'audio/wav' ? 'wav' : 'webm'
  const fields: [string, string][] = [
    ['response_format', 'json'],
    ['language', 'ar'],
    ['prompt', SPEECH_PROMPT],
  ]
  // Joined as bytes, since the recording is not text and would be damaged by a conversion. The two
  // dashes after the last boundary end the form.
  const body = Buffer.concat([
    Buffer.from(`${part(`name="file"; filename="recording.${extension}"`)}Content-Type: ${type}\r\n\r\n`),
    data,
    Buffer.from(`\r\n${fields.map(field).join('')}--${boundary}--\r\n`),
  ])
  const contentType = `multipart/form-data; boundary=${boundary}`
  // Speech has its own port on the same host and takes the same token and signal as a chat.
  const reply = await localRequest({ ...settings, port: settings.speechPort }, '/inference', {
    ...access,
    body,
    contentType,
  })
  return normalizeTranscript(understood(transcription, reply).text)
}
