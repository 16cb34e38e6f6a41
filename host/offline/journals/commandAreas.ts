import type { JsonValue, KestavRequest } from '../../../shared/ipc'
import { uuidSchema } from '../../../shared/ipc'
import {
  customerCommandAllowed,
  customerCommandPath,
  stockCommandAllowed,
  stockCommandPath,
} from '../../../shared/recovery'
import type { Session } from '../../../shared/session'
import { canonical } from '../../basics/digest'

type Body = { [member: string]: JsonValue }
export const isBody = (body: JsonValue | undefined): body is Body =>
  typeof body === 'object' && body !== null && !Array.isArray(body)

/** What the journals must know of a kind of commands. */
type CommandArea = {
  paths: RegExp
  keyField: string
  /** Names what the command changes: the journal holds one command for each. Null: the body makes no sense. */
  target(path: string, body: Body): string | null
  /** Without a path: whether the saved commands concern the user at all. */
  isAllowed(session: Session, path?: string): boolean
}

export const commandAreas = {
  customers: {
    paths: customerCommandPath,
    keyField: 'idempotency_key',
    target(path, { operation, id }) {
      // A plan's two kinds of command change the same instalments.
      if (!path.endsWith('/commands')) return path.replace(/\/(?:schedule|repartition)$/, '')
      if (operation === 'create') return `${path}:create`
      return operation === 'update' && Number.isSafeInteger(id) && Number(id) > 0 ? `${path}:update:${id}` : null
    },
    isAllowed: customerCommandAllowed,
  },
  stock: {
    paths: stockCommandPath,
    keyField: 'operation_id',
    target(path, body) {
      const document = /^(.*\/(?:transfers|writeoffs)\/\d+)\/\w+$/.exec(path)?.[1]
      if (document) return document
      const place = body.location_key ?? body.from_location ?? body.code ?? ''
      const detail = body.variant_name ?? body.to_location ?? ''
      return [path, place, body.product_id ?? '', detail].map(String).join(':')
    },
    isAllowed: stockCommandAllowed,
  },
} satisfies Record<string, CommandArea>

/** In UTF-8 bytes of the canonical text. */
export const LARGEST_COMMAND = 256_000

/** What tells whether two requests are the same command; how long to wait for the answer is no part of it. */
export const commandText = ({ method, path, body }: KestavRequest): string => canonical({ method, path, body })

export type Command = { key: string; target: string; text: string; request: KestavRequest }

/** Null for a request that is no command of the area. */
export function readCommand(area: CommandArea, request: KestavRequest): Command | null {
  const { path, query, body } = request
  if (!area.paths.test(path) || query || !isBody(body)) return null
  const key = uuidSchema.safeParse(body[area.keyField])
  const target = area.target(path, body)
  const text = commandText(request)
  if (!key.success || target === null || Buffer.byteLength(text) > LARGEST_COMMAND) return null
  return { key: key.data, target, text, request }
}
