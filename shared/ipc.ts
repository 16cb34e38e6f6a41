import { z } from 'zod'

/** The server's assistant and its tools. They only read, though a question is a POST. */
export const ASSISTANT_AREA = '/kestav-ai/api/desktop/'

/** What the page may name as a server path must begin with one of these texts. */
const ALLOWED_PATH_PREFIXES = [
  '/api/v1/desktop/',
  '/orders/',
  '/purchases/',
  '/inventory/',
  '/suppliers/',
  '/hr/api/',
  '/api/finance/',
  '/shipping/',
  '/delivery/',
  '/pos/',
  '/reports/api/v2/',
  ASSISTANT_AREA,
  '/expenses/api/',
  '/expenses/delete/',
  '/expenses/categories/add',
  '/api/delivery-fee/quote',
  '/api/branch/list',
] as const

export const MAX_UPLOAD_BYTES = 8 * 1024 * 1024
export const MAX_TOTAL_UPLOAD_BYTES = 32 * 1024 * 1024

const DOT_SEGMENT = /^(?:\.|%2e){1,2}$/i

export const requestPathSchema = z
  .string()
  .min(2)
  .max(300)
  .regex(/^\/[A-Za-z0-9\-._~/%]*$/, 'invalid characters')
  .refine((path) => !path.includes('//') && !path.split('/').some((part) => DOT_SEGMENT.test(part)), 'path traversal')
  .refine((path) => ALLOWED_PATH_PREFIXES.some((prefix) => path.startsWith(prefix)), 'path not allowed')

const queryValueSchema = z.union([z.string().max(500), z.number(), z.boolean()])

export type JsonValue = string | number | boolean | null | JsonValue[] | { [key: string]: JsonValue }
export const jsonValueSchema: z.ZodType<JsonValue> = z.json()

/** A JSON request to the server. */
export const kestavRequestSchema = z.strictObject({
  method: z.enum(['GET', 'POST']),
  path: requestPathSchema,
  query: z.record(z.string(), z.union([queryValueSchema, z.array(queryValueSchema).max(100)])).optional(),
  body: jsonValueSchema.optional(),
  timeoutMs: z.int().min(1_000).max(60_000).optional(),
})
export type KestavRequest = z.infer<typeof kestavRequestSchema>

/** Changes nothing on the server: nobody has to wait for its end before he leaves. */
export const onlyReads = ({ method, path }: { method?: string; path: string }): boolean =>
  method === 'GET' || path.startsWith(ASSISTANT_AREA)

const formFileSchema = z.strictObject({
  field: z.string().regex(/^[a-z_][a-z0-9_]{0,39}$/),
  name: z.string().max(200),
  type: z.enum([
    'image/png',
    'image/jpeg',
    'image/webp',
    'image/gif',
    'application/pdf',
    'text/csv',
    'application/vnd.openxmlformats-officedocument.spreadsheetml.sheet',
  ]),
  data: z
    .instanceof(Uint8Array<ArrayBufferLike>)
    .refine((data) => data.byteLength <= MAX_UPLOAD_BYTES, 'file too large'),
})
export type FormFile = z.infer<typeof formFileSchema>

/** A multipart form upload to the server. */
export const kestavFormSchema = z
  .strictObject({
    path: requestPathSchema,
    fields: z.array(z.tuple([z.string().max(80), z.string().max(20_000)])).max(200),
    file: formFileSchema.optional(),
    files: z.array(formFileSchema).max(40).optional(),
    timeoutMs: z.int().min(1_000).max(120_000).optional(),
  })
  .refine((form) => uploads(form).reduce((sum, file) => sum + file.data.byteLength, 0) <= MAX_TOTAL_UPLOAD_BYTES, {
    message: 'uploads too large',
    abort: true,
  })
  .refine((form) => new Set(uploads(form).map((file) => file.field)).size === uploads(form).length, {
    message: 'duplicate file field',
  })
export type KestavForm = z.infer<typeof kestavFormSchema>

/** Every file of a form, in the order in which it is sent. */
export function uploads(form: { file?: FormFile; files?: FormFile[] }): FormFile[] {
  return [...(form.file ? [form.file] : []), ...(form.files ?? [])]
}

type FailureKind =
  | 'not_configured'
  | 'unauthenticated'
  | 'password_change_required'
  | 'http'
  | 'invalid_response'
  | 'network'
  | 'timeout'
  | 'refused'

export type KestavSuccess = {
  ok: true
  status: number
  data: JsonValue
  /** Set when the host answered without the server. */
  source?: 'offline'
  /** When the local answer was saved, in epoch milliseconds. */
  cachedAt?: number
  customerCommandScope?: string
  auditCommandScope?: string
  auditCommandPath?: string
}
export type KestavFailure = {
  ok: false
  failure: FailureKind
  status?: number
  data?: JsonValue
  /** For developers and logs; never shown. */
  detail?: string
  /**
   * Who says so, unless it is the server's answer to this request. host: it was refused here, no sign of the server.
   * check: it hasn't left, since the question that goes before it, such as whether the session goes on, has ended so.
   */
  source?: 'host' | 'check'
  /** The local operation that finds out what has become of it. */
  keptAs?: string
}
export type KestavResponse = KestavSuccess | KestavFailure

/** A server address; its value is the address's origin. */
export const serverUrlSchema = z
  .string()
  .trim()
  .max(200)
  .transform((text, context) => {
    const url = parseUrl(text)
    const problem = !url
      ? 'invalid url'
      : !['http:', 'https:'].includes(url.protocol)
        ? 'http or https only'
        : url.username || url.password || url.search || url.hash || !['', '/'].includes(url.pathname)
          ? 'origin only'
          : null
    if (!url || problem) {
      context.addIssue({ code: 'custom', message: problem ?? 'invalid url' })
      return z.NEVER
    }
    return url.origin
  })

function parseUrl(text: string): URL | null {
  try {
    return new URL(text)
  } catch {
    return null
  }
}

export const rememberIdentitySchema = z.strictObject({
  tenantSlug: z
    .string()
    .trim()
    .toLowerCase()
    .regex(/^[a-z0-9][a-z0-9_-]{0,62}$/),
  username: z.string().trim().min(1).max(120),
})
export type RememberedIdentity = z.infer<typeof rememberIdentitySchema>

/** Nothing else of the server opens outside the application. */
export const kestavPagePathSchema = z
  .string()
  .regex(
    /^\/(?:orders\/\d+|purchases\/edit\/\d+|purchases\/new|inventory\/(?:report|transfers)\/\d+|inventory\/smart-audit(?:\?session=[1-9]\d{0,14})?|inventory\/|wholesale\/transfers|customers\/orders\/\d+|suppliers\/\d+|employees\/view-orders\/\d+)$/,
  )

export type PublicConfig = {
  serverUrl: string | null
  lastTenantSlug: string | null
  lastUsername: string | null
  appVersion: string
}

/** What the page says about its unsaved work. */
export const windowActivitySchema = z.strictObject({ dirty: z.boolean(), saving: z.boolean() })
export type WindowActivity = z.infer<typeof windowActivitySchema>

export const transcriptionInputSchema = z.strictObject({
  data: z
    .instanceof(Uint8Array<ArrayBufferLike>)
    .refine((data) => data.byteLength > 44 && data.byteLength <= 12 * 1024 * 1024, 'invalid recording size'),
  type: z.enum(['audio/wav', 'audio/webm']),
})
export type TranscriptionInput = z.infer<typeof transcriptionInputSchema>

/** Any version, either letter case: the server's and older clients' ids must pass too. */
export const uuidSchema = z.string().regex(/^[0-9a-f]{8}(?:-[0-9a-f]{4}){3}-[0-9a-f]{12}$/i)

export type MainWindowState = { maximized: boolean; focused: boolean }

/** Addresses of server images in the page; the host answers them. */
export const MEDIA_SCHEME = 'kestav-media'
