import { randomUUID } from 'node:crypto'
import { auditBase } from '../../shared/auditRequests'
import type { AuditAction, AuditLine, AuditLocalStatus } from '../../shared/inventoryAudit'
import type { JsonValue, KestavRequest, KestavResponse, KestavSuccess } from '../../shared/ipc'
import type { Operation, User } from './killTest'

type Body = Record<string, JsonValue>

function confirmed(reply: KestavResponse): KestavSuccess {
  if (!reply.ok) throw new Error(JSON.stringify(reply))
  return reply
}
const dataOf = <Data>(reply: KestavResponse): Data => (confirmed(reply).data as unknown as { data: Data }).data

/** A command of the customer or stock journal. Its `mark` must be found in the server's records. */
function savedCommand(
  group: 'customerRecovery' | 'stockRecovery',
  path: string,
  {
    keyField,
    bodyFor,
    markIn,
    ...operation
  }: Pick<Operation, 'name' | 'place' | 'count'> & {
    keyField: string
    bodyFor(user: User, mark: string): Promise<Body>
    markIn(body: Body): string
  },
): Operation {
  const acknowledge = async ({ host }: User, request: KestavRequest, reply: KestavSuccess) => {
    const key = String((request.body as Body)[keyField])
    if (!reply.customerCommandScope) throw new Error('not confirmed')
    await host[group].acknowledge({ key, path: request.path, scope: reply.customerCommandScope })
  }
  return {
    ...operation,
    async send(user, mark) {
      const body = { ...(await bodyFor(user, mark)), [keyField]: randomUUID() }
      const request: KestavRequest = { method: 'POST', path, body }
      const reply = confirmed(await user.host.kestav.request(request))
      // From here on the page knows. What a kill leaves in the journal is listed and sent again later.
      await acknowledge(user, request, reply).catch(() => {})
    },
    async finish(user, tell) {
      const { available, items } = await user.host[group].list()
      if (!available) throw new Error('the list is not available')
      for (const { key } of items) {
        const { request, response } = await user.host[group].retry(key)
        const reply = confirmed(response)
        tell(markIn(request.body as Body))
        await acknowledge(user, request, reply)
      }
    },
  }
}

const CUSTOMERS = '/api/v1/desktop/customers'
export const newCustomer = savedCommand('customerRecovery', `${CUSTOMERS}/commands`, {
  name: 'customer',
  place: `POST ${CUSTOMERS}`,
  keyField: 'idempotency_key',
  bodyFor: async (_, name) => ({
    operation: 'create',
    data: { name, phone: '07701234567', phone2: '', city: '', address: '', notes: '' },
  }),
  markIn: ({ data }) => String((data as Body).name),
  async count({ server }, mark) {
    return server.company.customers.rows.filter(({ name }) => name === mark).length
  },
})

const STOCK = '/api/v1/desktop/stock-operations'
/** The server looks for each word by itself. */
const asOneWord = (mark: string) => mark.replaceAll(' ', '_')
type StockRow = { product_id: number; variant_name: string; available: number }
export const stockTransfer = savedCommand('stockRecovery', `${STOCK}/branch/transfers`, {
  name: 'transfer',
  place: `POST ${STOCK}`,
  keyField: 'operation_id',
  async bodyFor({ records, random }, mark) {
    const place = { kind: 'branch', location: 'branch:1', page_size: 100 }
    const { items } = (await records(`${STOCK}/stocks`, place)) as unknown as { items: StockRow[] }
    const { product_id, variant_name } = random.pick(items.filter(({ available }) => available > 3))
    const lines = [{ product_id, variant_name, quantity: 1 }]
    return { reason: asOneWord(mark), from_location: 'branch:1', to_location: 'branch:2', lines }
  },
  markIn: ({ reason }) => String(reason).replaceAll('_', ' '),
  async count({ records }, mark) {
    const { total } = (await records(`${STOCK}/transfers`, { kind: 'branch', q: asOneWord(mark) })) as { total: number }
    return total
  },
})

/** Counts lines of an audit, half of them without the server. */
export function auditCount(): Operation {
  const audit = `${auditBase}/1`
  /** What the user counted with each command, and where. */
  const marks = new Map<string, string>()
  const lines = new Map<string, number>()

  const acknowledge = async ({ host }: User, key: string, reply: KestavSuccess) => {
    const { auditCommandPath: path = '', auditCommandScope: scope = '' } = reply
    const body = { operation: 'ack', key, path, scope }
    confirmed(await host.kestav.request({ method: 'POST', path: `${auditBase}/local/actions`, body }))
  }
  async function command(user: User, action: AuditAction, fields: Body, mark?: string): Promise<Body> {
    const key = randomUUID()
    if (mark) marks.set(key, mark)
    const body = { action, idempotency_key: key, ...fields }
    const reply = confirmed(await user.host.kestav.request({ method: 'POST', path: `${audit}/commands`, body }))
    if (reply.source !== 'offline') await acknowledge(user, key, reply).catch(() => {})
    return dataOf(reply)
  }

  return {
    name: 'count',
    place: `POST ${auditBase}`,
    async send(user, mark) {
      const { host, server, random } = user
      const line_id = lines.get(mark) ?? random.between(1, 60)
      lines.set(mark, line_id)
      const details = await host.kestav.request({ method: 'GET', path: `${audit}/lines/${line_id}/details` })
      const { version } = dataOf<{ line: AuditLine }>(details).line
      if (random.chance(0.5)) {
        await command(user, 'prepare_offline', { line_ids: [line_id] })
        server.next(`GET ${audit}`, { before: 'drop' })
        await host.kestav.request({ method: 'GET', path: audit })
      }
      const { ticket = null } = await command(user, 'begin_count', { line_id, version })
      await command(user, 'save_count', { line_id, version, ticket, quantity: random.between(0, 9), notes: mark }, mark)
    },
    async finish(user, tell) {
      const { host } = user
      const status = await host.kestav.request({ method: 'GET', path: `${auditBase}/local/status` })
      const { available, items } = dataOf<AuditLocalStatus>(status)
      if (!available) throw new Error('the list is not available')
      for (const { key } of items) {
        const body = { operation: 'retry', key }
        const reply = confirmed(await host.kestav.request({ method: 'POST', path: `${auditBase}/local/actions`, body }))
        tell(marks.get(key) ?? 'no count')
        await acknowledge(user, key, reply)
      }
    },
    async count({ records }, mark) {
      const { items } = (await records(`${audit}/history`, {
        line_id: lines.get(mark) ?? 0,
        page_size: 200,
      })) as unknown as {
        items: { detail: Body }[]
      }
      return items.filter(({ detail }) => detail.notes === mark).length
    },
  }
}
