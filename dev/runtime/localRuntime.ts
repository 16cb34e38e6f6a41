import { createServer, type IncomingMessage, type RequestListener, type ServerResponse } from 'node:http'
import type { AddressInfo } from 'node:net'
import { setTimeout as wait } from 'node:timers/promises'
import { dialectOf, type ModelCall, readModelRequest } from './dialects'
import { answerModestly } from './modestModel'

export const MODEL = 'test-model:7b'

/**
 * One answer of the model, and what goes wrong with it.
 *
 * ```ts
 * runtime.next({ calls: [{ name: 'get_daily_sales', arguments: {} }] }, { text: ['المبيعات ', '٥'] })
 * runtime.next({ text: ['بطيء'], wait: 3000 })     // before each piece
 * runtime.next({ text: ['نصف'], trouble: 'cut' })  // the connection ends in the middle
 * runtime.next({ status: 500 })
 * ```
 */
export interface Turn {
  text?: string[]
  calls?: ModelCall[]
  /** Before each piece of text: milliseconds, or what has to happen first. */
  wait?: number | (() => Promise<unknown>)
  status?: number
  trouble?: 'silence' | 'cut' | 'split letters' | 'redirect' | 'error' | 'broken JSON' | 'endless'
}

interface Received {
  method: string
  path: string
  authorization: string | undefined
  /** As it came; a recording as its bytes would read. */
  body: string
}

export interface LocalRuntime {
  port: number
  speechPort: number
  /** The requests so far, oldest first. */
  received: Received[]
  /** What the model answers next; without anything it answers as best it can. */
  next(...turns: Turn[]): void
  /** Every request of the language model must carry it; none when empty. */
  token: string
  /** What the speech server hears. */
  transcript: string
  close(): Promise<void>
}

/** Stands for the programs on a user's computer that run language models and turn speech into text. */
export async function createLocalRuntime(): Promise<LocalRuntime> {
  const turns: Turn[] = []
  const received: Received[] = []

  async function receive(request: IncomingMessage): Promise<string> {
    const chunks: Buffer[] = []
    for await (const chunk of request) chunks.push(chunk)
    const body = Buffer.concat(chunks).toString('utf8')
    const { method = '', url: path = '', headers } = request
    received.push({ method, path, authorization: headers.authorization, body })
    return body
  }

  async function answerModel(request: IncomingMessage, response: ServerResponse) {
    const body = await receive(request)
    if (runtime.token && request.headers.authorization !== `Bearer ${runtime.token}`) {
      return response.writeHead(401).end()
    }
    switch (`${request.method} ${request.url}`) {
      case 'GET /api/tags':
        return json(response, {
          models: [
            { name: MODEL, size: 1 },
            { name: 'far-model:cloud', size: 1 },
            { name: 'other-machine:7b', remote_host: 'https://models.example' },
          ],
        })
      case 'GET /v1/models':
        return json(response, { object: 'list', data: [{ id: MODEL }] })
      case 'POST /api/chat':
      case 'POST /v1/chat/completions': {
        const asked = readModelRequest(body)
        if (!asked.messages.length) return json(response, { done: true, done_reason: 'load' })
        if (JSON.parse(body).stream === false) {
          return json(response, { choices: [{ message: { role: 'assistant', content: '.' } }] })
        }
        return stream(request, response, turns.shift() ?? answerModestly(asked))
      }
      default:
        return response.writeHead(404).end()
    }
  }

  async function answerSpeech(request: IncomingMessage, response: ServerResponse) {
    await receive(request)
    if (request.url !== '/inference') return response.writeHead(404).end()
    return json(response, { text: runtime.transcript })
  }

  const servers = [await listen(answerModel), await listen(answerSpeech)]
  const [port = 0, speechPort = 0] = servers.map((server) => (server.address() as AddressInfo).port)
  const runtime: LocalRuntime = {
    port,
    speechPort,
    received,
    next: (...added) => void turns.push(...added),
    token: '',
    transcript: ' شكد  مبيعات اليوم \n',
    async close() {
      for (const server of servers) {
        server.closeAllConnections()
        await new Promise((closed) => server.close(closed))
      }
    },
  }
  return runtime
}

async function listen(answer: (request: IncomingMessage, response: ServerResponse) => Promise<unknown>) {
  const listener: RequestListener = (request, response) => {
    answer(request, response).catch((error) => {
      // The asker may have gone in the middle.
      if (!response.destroyed) response.destroy(error)
    })
  }
  const server = createServer(listener)
  await new Promise<void>((ready) => server.listen(0, '127.0.0.1', ready))
  return server
}

const json = (response: ServerResponse, body: unknown) =>
  response.writeHead(200, { 'content-type': 'application/json' }).end(JSON.stringify(body))

async function stream(request: IncomingMessage, response: ServerResponse, turn: Turn) {
  const { text = [], calls = [], wait: pause = 0, status = 200, trouble } = turn
  if (trouble === 'silence') return undefined
  if (trouble === 'redirect') {
    return response.writeHead(307, { location: `http://${request.headers.host}/api/tags` }).end()
  }
  if (status !== 200) return response.writeHead(status).end()

  const dialect = dialectOf(request)
  response.writeHead(200, { 'content-type': dialect.contentType })
  response.flushHeaders()
  for (const piece of text) {
    await (typeof pause === 'number' ? wait(pause) : pause())
    await write(response, dialect.text(piece), trouble === 'split letters')
  }
  switch (trouble) {
    case 'cut':
      return response.destroy()
    case 'error':
      return response.end(dialect.error('out of memory'))
    case 'broken JSON':
      return response.end('data: {"message":\n{"message":\n')
    case 'endless':
      return response.end(dialect.text('طويل '.repeat(600_000)))
    default:
      return response.end((calls.length ? dialect.calls(calls) : '') + dialect.end())
  }
}

/** Letters split in the middle arrive in two packets. */
async function write(response: ServerResponse, text: string, isSplit: boolean) {
  const bytes = Buffer.from(text)
  const inLetter = isSplit ? bytes.findIndex((byte) => byte > 0x7f) + 1 : 0
  if (inLetter) {
    response.write(bytes.subarray(0, inLetter))
    await wait(15)
  }
  response.write(bytes.subarray(inLetter))
}
