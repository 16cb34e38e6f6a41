import type { Sender } from '../../platform/types'
import { type Handlers, operations } from '../../shared/channels'
import { type KestavRequest, kestavRequestSchema, onlyReads } from '../../shared/ipc'
import type { Work } from '../system/work'

type Handler = (argument: unknown) => Promise<unknown>

/** The only door from the page into the host. Changes stay out while the window closes or a backup is restored. */
export function createGate(
  handlers: Handlers,
  { work, isLeaving, isTrusted }: { work: Work; isLeaving: () => boolean; isTrusted: (sender: Sender) => boolean },
): (group: string, method: string, argument: unknown, sender: Sender) => Promise<unknown> {
  return async (group, method, argument, sender) => {
    const operation = own(own(operations, group), method) as { writes: boolean } | undefined
    if (!operation) throw new Error(`unknown operation ${group}.${method}`)
    const handler = own(own(handlers, group), method) as Handler

    async function run(): Promise<unknown> {
      if (!isTrusted(sender)) throw new Error('untrusted IPC sender')
      return handler(argument)
    }

    if (!operation.writes || (group === 'kestav' && method === 'request' && isValidRead(argument))) return run()
    if (isLeaving()) throw new Error('انتظر إكمال إغلاق التطبيق أو إلغاءه')
    if (work.restoring) throw new Error('انتظر اكتمال الاستعادة قبل تغيير البيانات')
    return work.count(run)
  }
}

/** Group and method come from the page: "constructor" must find nothing. */
const own = (table: unknown, name: string): unknown =>
  table !== undefined && Object.hasOwn(table as object, name) ? (table as Record<string, unknown>)[name] : undefined

function isValidRead(argument: unknown): boolean {
  const { method, path } = (argument ?? {}) as Partial<KestavRequest>
  // A long body is checked once, by whoever sends it.
  return onlyReads({ method, path: String(path) }) && kestavRequestSchema.safeParse(argument).success
}
