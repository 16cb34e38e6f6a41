import type { Readable, Writable } from 'node:stream'
import type { ProtocolMapping } from 'devtools-protocol/types/protocol-mapping'

type Commands = ProtocolMapping.Commands
type Events = ProtocolMapping.Events
type Listener = (event: unknown) => void

/** One page of the browser, or the browser itself. */
export type Session = {
  send<C extends keyof Commands>(command: C, ...args: Commands[C]['paramsType']): Promise<Commands[C]['returnType']>
  /** For commands whose failure only means that the page is gone. */
  tell<C extends keyof Commands>(command: C, ...args: Commands[C]['paramsType']): void
  on<E extends keyof Events>(event: E, listener: (event: Events[E][0]) => void): () => void
}

export type Connection = Session & { session(id: string): Session }

type Message = {
  id?: number
  method?: string
  params?: unknown
  sessionId?: string
  result?: unknown
  error?: { message: string }
}
type Pending = { command: string; sessionId?: string; resolve(result: never): void; reject(error: Error): void }

/** Speaks the browser's protocol: JSON texts in UTF-8, each ended by a zero byte. */
export function connect(input: Writable, output: Readable): Connection {
  const pending = new Map<number, Pending>()
  const sessions = new Map<string, Map<string, Set<Listener>>>()
  let lastId = 0
  let isOpen = true

  function receive(message: Message) {
    if (message.id !== undefined) {
      const command = pending.get(message.id)
      pending.delete(message.id)
      if (message.error) command?.reject(new Error(`${command.command}: ${message.error.message}`))
      else command?.resolve(message.result as never)
      return
    }
    const listeners = sessions.get(message.sessionId ?? '')?.get(message.method ?? '')
    for (const listener of [...(listeners ?? [])]) listener(message.params)
    if (message.method === 'Target.detachedFromTarget')
      end((message.params as Events['Target.detachedFromTarget'][0]).sessionId)
  }

  /** The browser leaves the commands of a closed page without an answer. */
  function end(sessionId: string) {
    sessions.delete(sessionId)
    for (const [id, command] of pending) {
      if (command.sessionId !== sessionId) continue
      pending.delete(id)
      command.reject(new Error(`${command.command}: the page has closed`))
    }
  }

  readMessages(output, receive)
  output.on('close', () => {
    isOpen = false
    for (const { reject } of pending.values()) reject(new Error('the browser has ended'))
    pending.clear()
  })
  // A browser that ends breaks the pipe; the closed output tells what there is to tell.
  input.on('error', () => {})
  output.on('error', () => {})

  function session(sessionId?: string): Session {
    const events = new Map<string, Set<Listener>>()
    sessions.set(sessionId ?? '', events)
    const send: Session['send'] = (command, ...[params]) => {
      if (!isOpen) return Promise.reject(new Error('the browser has ended'))
      const id = ++lastId
      return new Promise((resolve, reject) => {
        pending.set(id, { command, sessionId, resolve, reject })
        input.write(`${JSON.stringify({ id, method: command, params, sessionId })}\0`)
      })
    }
    return {
      send,
      tell: (...command) => void send(...command).catch(() => {}),
      on(event, listener) {
        const listeners = events.get(event) ?? new Set()
        events.set(event, listeners.add(listener as Listener))
        return () => listeners.delete(listener as Listener)
      },
    }
  }
  return { ...session(), session }
}

function readMessages(output: Readable, receive: (message: Message) => void) {
  let parts: Buffer[] = []
  output.on('data', (chunk: Buffer) => {
    let start = 0
    for (let end = chunk.indexOf(0); end >= 0; end = chunk.indexOf(0, start)) {
      parts.push(chunk.subarray(start, end))
      // Decoded in one piece: a letter may be cut in two between chunks.
      const text = Buffer.concat(parts).toString('utf8')
      parts = []
      start = end + 1
      receive(JSON.parse(text))
    }
    if (start < chunk.length) parts.push(chunk.subarray(start))
  })
}
