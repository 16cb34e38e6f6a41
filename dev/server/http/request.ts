import type { IncomingMessage } from 'node:http'
import type { Company } from '../company/company'
import { Refusal } from './refusal'

export interface UploadedFile {
  field: string
  name: string
  type: string
  data: Uint8Array
}

/** A request, as handlers read it and as a test sees it afterwards. */
export interface ReceivedRequest {
  method: string
  path: string
  /** A repeated name has a list. */
  query: Record<string, string | string[]>
  /** The JSON body, or a form's text fields; undefined when there was none. */
  body: unknown
  files: UploadedFile[]
  headers: IncomingMessage['headers']
  time: Date
  /** Who was signed in when it came. */
  userId: number | null
}

const BODY_LIMIT = 64 * 1024 * 1024

export async function readRequest(
  incoming: IncomingMessage,
  { now, sessions }: Pick<Company, 'now' | 'sessions'>,
): Promise<ReceivedRequest> {
  const time = now()
  const url = new URL(incoming.url ?? '/', 'http://server')
  const query: ReceivedRequest['query'] = {}
  for (const [name, value] of url.searchParams) query[name] = name in query ? [query[name] ?? [], value].flat() : value
  return {
    method: incoming.method ?? 'GET',
    path: decodeURIComponent(url.pathname),
    query,
    ...(await readBody(incoming)),
    headers: incoming.headers,
    time,
    userId: sessions.of(incoming.headers.cookie)?.userId ?? null,
  }
}

async function readBody(incoming: IncomingMessage) {
  const chunks: Buffer[] = []
  let size = 0
  for await (const chunk of incoming as AsyncIterable<Buffer>) {
    size += chunk.length
    if (size > BODY_LIMIT) throw new Refusal(413, 'الملف كبير جداً.')
    chunks.push(chunk)
  }
  const bytes = Buffer.concat(chunks)
  const type = incoming.headers['content-type'] ?? ''
  if (type.startsWith('multipart/form-data')) return readForm(bytes, type)
  if (!bytes.length) return { body: undefined, files: [] }
  try {
    return { body: JSON.parse(bytes.toString('utf8')) as unknown, files: [] }
  } catch {
    throw new Refusal(400, 'البيانات المدخلة غير صحيحة.')
  }
}

async function readForm(bytes: Buffer, type: string) {
  const form = await new Response(new Uint8Array(bytes), { headers: { 'content-type': type } }).formData()
  const files: UploadedFile[] = []
  const body: Record<string, string | string[]> = {}
  for (const [field, value] of form) {
    if (typeof value !== 'string')
      files.push({ field, name: value.name, type: value.type, data: new Uint8Array(await value.arrayBuffer()) })
    else if (field.endsWith('[]')) body[field] = [body[field] ?? [], value].flat()
    else body[field] = value
  }
  return { body, files }
}
