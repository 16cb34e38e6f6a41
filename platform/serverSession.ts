/*
 * Sends single requests to the server and gives back status, absolute redirect target, content
 * type and unpacked body, without following redirects. `request` decides whether a write may start
 * and counts it, `exchange` applies the time limit, the cookies and the size limit, and `send`
 * picks the connection. Cookies go to the store as soon as the headers are there, but the caller
 * gets the answer to a request that is no redirect only after they are saved.
 */
import { type IncomingMessage, Agent as PlainAgent, request as plainRequest } from 'node:http'
import { Agent as SecureAgent, request as secureRequest } from 'node:https'
import { promisify } from 'node:util'
import { type BrotliOptions, brotliDecompress, gunzip, type ZlibOptions } from 'node:zlib'
import type { Cookies } from './cookies'
import { isWrite } from './foreignWrites'
import type { ExchangeOptions, RawExchange, ServerSession } from './types'

/** Routers forget idle connections without telling anyone; a request on one of those would wait for nothing. */
const IDLE_MS = 10_000
const kept = { keepAlive: true, timeout: IDLE_MS }
const reading = { 'http:': new PlainAgent(kept), 'https:': new SecureAgent(kept) }
/** A write gets a fresh connection: on a used one, a reset leaves open whether the server has done it. */
const writing = { 'http:': new PlainAgent(), 'https:': new SecureAgent() }

/** Many times the longest list and the largest report. A reply beyond it would take the application's memory. */
const LARGEST_REPLY = 128 * 1024 * 1024

/**
 * By content encoding. A reply with another encoding, or none, is passed on as it came.
 */
const DECODERS: Record<string, (data: Uint8Array, limit: { maxOutputLength: number }) => Promise<Uint8Array>> = {
  gzip: promisify<Uint8Array, ZlibOptions, Buffer>(gunzip),
  br: promisify<Uint8Array, BrotliOptions, Buffer>(brotliDecompress),
}

class NetTimeoutError extends Error {
  override name = 'NetTimeoutError'
  override message = 'request timed out'
}

/**
 * Thrown for a reply that is too large on the way as well as for one that becomes so when
 * unpacked.
 */
class ReplyTooLargeError extends Error {
  override name = 'ReplyTooLargeError'
  override message = 'the reply is too large'
}

/** `foreignWrites`: how many writes the server's own pages have under way. */
export function createServerSession(
  cookies: Cookies,
  foreignWrites: () => number,
  largestReply = LARGEST_REPLY,
): ServerSession {
  let writes = 0
  const session: ServerSession = {
    // Meant to be replaced from outside; `request` therefore asks the session object each time.
    mayWrite: () => true,
    writesInProgress: () => writes + foreignWrites() > 0,
    clearCookies: cookies.clear,
    sessionTurn: cookies.sessionTurn,
    async request(url, options) {
      const countsAsWrite = isWrite(options.method) && !options.changesNothing
      // Nothing is awaited between this check and the counting, so a write is either refused or
      // already visible in `writesInProgress`.
      if (countsAsWrite && !session.mayWrite()) throw new Error('the request was cancelled')
      if (countsAsWrite) writes++
      try {
        // The `await` is needed: without it `finally` would run at once and the write would no
        // longer count while it is under way.
        return await exchange(new URL(url), options, cookies, largestReply)
      } finally {
        if (countsAsWrite) writes--
      }
    },
  }
  return session
}

async function exchange(
  url: URL,
  options: ExchangeOptions,
  cookies: Cookies,
  largestReply: number,
): Promise<RawExchange> {
  // One signal covers connecting, the headers, the body and a repeated request.
  const timer = new AbortController()
  const timeout = setTimeout(() => timer.abort(), options.timeoutMs)
  try {
    // The object that gave the header also takes the cookies of the answer, so a late answer can
    // be told from one that belongs to the present session.
    const session = cookies.forRequest(url.href)
    const response = await send(url, options, session.header, timer.signal)
    const { statusCode: status = 0, headers } = response
    const lines = headers['set-cookie'] ?? []
    // Starts saving without waiting for it. A sign-in that is refused or redirected, say with 401
    // or 302, does not begin a session; its cookies are taken like those of other answers.
    const saved = options.startsSession && status < 300 ? session.begin(lines) : session.take(lines)
    const { location = null } = headers
    if (location !== null && status >= 300 && status < 400) {
      // The body of a redirect is of no use; destroying the response spares reading it.
      response.destroy()
      // For a request to /orders, '/login?next=1' becomes an address on the same host. What can't
      // be parsed is passed on unchanged.
      const target = URL.canParse(location, url.href) ? new URL(location, url).href : location
      return { status, location: target, contentType: null, body: new Uint8Array() }
    }
    const raw = await readLimited(response, largestReply)
    // The server has answered in time; the disk may take its own.
    clearTimeout(timeout)
    await saved
    // An empty body may still name an encoding, and unpacking nothing would fail.
    const decode = raw.length ? DECODERS[headers['content-encoding'] ?? ''] : undefined
    // The limit applies a second time, as a small packed reply can unpack to a huge one.
    const body = decode ? await decode(raw, { maxOutputLength: largestReply }) : raw
    return { status, location, contentType: headers['content-type'] ?? null, body }
  } catch (error) {
    // Checked first, because an abort surfaces as different errors depending on the step it
    // interrupts.
    if (timer.signal.aborted) throw new NetTimeoutError()
    throw (error as NodeJS.ErrnoException).code === 'ERR_BUFFER_TOO_LARGE' ? new ReplyTooLargeError() : error
  } finally {
    clearTimeout(timeout)
  }
}

/**
 * A reply of exactly `largest` bytes passes. The size is checked before a chunk is kept, and
 * throwing out of the loop destroys the response, so the rest is not received.
 */
async function readLimited(response: IncomingMessage, largest: number): Promise<Buffer> {
  const chunks: Buffer[] = []
  let size = 0
  for await (const chunk of response as AsyncIterable<Buffer>) {
    size += chunk.length
    if (size > largest) throw new ReplyTooLargeError()
    chunks.push(chunk)
  }
  return Buffer.concat(chunks)
}

function send(
  url: URL,
  options: ExchangeOptions,
  cookie: string,
  signal: AbortSignal,
  isRepeated = false,
): Promise<IncomingMessage> {
  const { method, headers, body } = options
  const protocol = url.protocol === 'https:' ? 'https:' : 'http:'
  const isReading = !isWrite(method)
  return new Promise((resolve, reject) => {
    // Writes and repetitions go through `writing`, which keeps no connections. In the headers
    // later entries win: a caller can replace Accept-Encoding, while a cookie from the store
    // replaces the caller's.
    const request = (protocol === 'https:' ? secureRequest : plainRequest)(url, {
      method,
      signal,
      agent: (isReading && !isRepeated ? reading : writing)[protocol],
      headers: { 'Accept-Encoding': 'gzip, br', ...headers, ...(cookie ? { Cookie: cookie } : {}) },
    })
    request.once('response', resolve)
    // Stays registered after the response, since an error event without a listener would be
    // thrown. Rejecting a settled promise does nothing.
    request.on('error', (error: NodeJS.ErrnoException) => {
      // The server closed the kept connection while the request was on its way.
      const wasStale = isReading && request.reusedSocket && error.code === 'ECONNRESET'
      // Repeated once at most, and only for reading: the server may have carried out a write
      // before the reset.
      if (wasStale && !isRepeated) resolve(send(url, options, cookie, signal, true))
      else reject(error)
    })
    request.end(body)
  })
}
