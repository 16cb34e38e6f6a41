/*
 * Translates between two wire formats of language model runtimes and a single internal form. A
 * request body is read into one shape for both, while the path of the request picks the writer for
 * the answer: JSON lines for /api/chat, server-sent events for everything else. The writers only
 * return strings and keep no state, so the caller has to send them in order, with the end last.
 */
import type { IncomingMessage } from 'node:http'

export type ModelCall = {
  name: string
  /** Text stands for what a model wrote as no proper JSON. */
  arguments: unknown
}
export type ModelTool = {
  name: string
  parameters: { required?: string[]; properties?: Record<string, unknown> }
}
export type ModelMessage = { role: string; content: string; hasImage: boolean }
/** A question as both dialects mean it. */
export type ModelRequest = { messages: ModelMessage[]; tools: ModelTool[] }

/** How a runtime writes the parts of an answer. */
interface Dialect {
  contentType: string
  text(piece: string): string
  calls(calls: ModelCall[]): string
  error(message: string): string
  end(): string
}

const USAGE = { input: 900, output: 60 }
const line = (record: unknown) => `${JSON.stringify(record)}\n`
/**
 * JSON escapes line breaks inside strings, so the blank line can only be the end of the event.
 */
const event = (record: unknown) => `data: ${JSON.stringify(record)}\n\n`
const delta = (piece: unknown) => event({ choices: [{ index: 0, delta: piece }] })

const linesOfJson: Dialect = {
  contentType: 'application/x-ndjson',
  text: (content) => line({ message: { role: 'assistant', content }, done: false }),
  calls: (calls) =>
    line({
      message: { role: 'assistant', content: '', tool_calls: calls.map((call) => ({ function: call })) },
      done: false,
    }),
  error: (error) => line({ error }),
  end: () =>
    line({
      message: { role: 'assistant', content: '' },
      done: true,
      prompt_eval_count: USAGE.input,
      eval_count: USAGE.output,
    }),
}

/** Its tool calls come in pieces. */
const serverEvents: Dialect = {
  contentType: 'text/event-stream',
  text: (content) => delta({ content }),
  calls: (calls) =>
    calls
      .map(({ name, arguments: given }, index) => {
        // A string goes out as it stands, without added quotes, so arguments that are no proper
        // JSON reach the reader broken.
        const text = typeof given === 'string' ? given : JSON.stringify(given)
        // Any character counts, line breaks too, so the joined pieces give the text back whole:
        // {"day":1} goes out as 7 and 2 characters.
        const pieces = text.match(/[\s\S]{1,7}/g) ?? []
        return [
          delta({ tool_calls: [{ index, id: `call-${index}-${text.length}`, function: { name } }] }),
          ...pieces.map((piece) => delta({ tool_calls: [{ index, function: { arguments: piece } }] })),
        ].join('')
      })
      .join(''),
  error: (message) => event({ error: { message } }),
  end: () =>
    `${event({ choices: [], usage: { prompt_tokens: USAGE.input, completion_tokens: USAGE.output } })}data: [DONE]\n\n`,
}

export const dialectOf = ({ url }: IncomingMessage): Dialect => (url === '/api/chat' ? linesOfJson : serverEvents)

type WrittenContent = string | { type: string; text?: string }[]
type WrittenRequest = {
  messages: { role: string; content: WrittenContent; images?: string[] }[]
  tools?: { function: ModelTool }[]
}

/**
 * Content in parts becomes one string, with a part that has no text adding nothing. An image shows
 * either in images or as a part of another type than text.
 */
export function readModelRequest(body: string): ModelRequest {
  const { messages, tools = [] }: WrittenRequest = JSON.parse(body)
  return {
    messages: messages.map(({ role, content, images }) => ({
      role,
      content: typeof content === 'string' ? content : content.map((part) => part.text ?? '').join(''),
      hasImage: Boolean(images?.length) || (typeof content !== 'string' && content.some(({ type }) => type !== 'text')),
    })),
    tools: tools.map((tool) => tool.function),
  }
}
