/*
 * Lets three users sign in by turns at one desktop host, against a development server, and checks
 * under whose session their commands arrive. Each command carries its author's name in a mark,
 * which is compared at the end with the user that the server recorded. Sends and synchronizations
 * overlap on purpose: they gather in one list, awaited only after the last turn.
 */
import { randomUUID } from 'node:crypto'
import { setTimeout as wait } from 'node:timers/promises'
import { Random } from '../../dev/server/company/random'
import { createDevServer } from '../../dev/server/server'
import type { Bridge } from '../../shared/channels'
import type { JsonValue, KestavRequest } from '../../shared/ipc'
import { KillableHost } from './killableHost'

const USERS = ['zainab.k', 'ali.h', 'noor.s']
const LONGEST_STAY_MS = 400
const LONGEST_ANSWER_MS = 40
/**
 * From `من ali.h رقم 7` the whole match tells one command from another, and the group gives the
 * author, `ali.h`. A username with other characters than letters, digits, `_` and `.` wouldn't
 * match.
 */
const MARK = /من ([\w.]+) رقم \d+/

/**
 * Users take turns at one device, and each comes while the last one's commands are still under way, waiting for the
 * disk, for each other or for the server. Gives how many commands reached the server, and those that came under somebody
 * else's name.
 */
export async function severalUsers({ turns, seed }: { turns: number; seed: string }) {
  const server = await createDevServer({ products: 60, orders: 20 })
  const { company } = server
  for (const name of USERS) Object.assign(company.userNamed(name), { role: 'admin', role_ids: [], branch_id: 1 })
  const host = await KillableHost.start(server.url)
  // The seed fixes the choices but not the timing. Each draw moves those after it, so an added one
  // changes what an old seed plays through.
  const random = new Random(seed)
  const { bridge } = host
  const running: Promise<unknown>[] = []
  let number = 0
  /** The server keeps some answers until the next user has come. */
  let letGo = () => {}

  try {
    for (let turn = 0; turn < turns; turn++) {
      const user = USERS[turn % USERS.length] ?? ''
      if (random.chance(0.5)) await bridge.kestav.clearSession().catch(() => {})
      await host.signIn(server, user)
      // Only now, with the new user signed in, may the answers kept for the last one come. Before
      // the sign-in they would miss the overlap.
      letGo()
      const nextUser = new Promise<void>((resolve) => {
        letGo = resolve
      })
      if (random.chance(0.3)) await host.fillDisk(random.between(1, 50))
      for (let count = random.between(3, 12); count > 0; count--) {
        const command = random.pick(commands)(`من ${user} رقم ${++number}`)
        // Set before the command goes out, so that its answer is already covered: it stays until
        // the next sign-in or for a short random time.
        server.next(`POST ${command.path}`, { wait: random.pick([nextUser, random.between(0, LONGEST_ANSWER_MS)]) })
        // Not awaited, so that commands overlap. The catch keeps a failed one from ending the
        // `Promise.all` below early.
        running.push(send(bridge, command).catch(() => {}))
      }
      if (random.chance(0.5)) running.push(bridge.offline.synchronize().catch(() => {}))
      await wait(random.between(0, LONGEST_STAY_MS))
      if (random.chance(0.2)) await host.restart()
    }
    // Nobody follows the last turn, so its kept answers are released here; the next line could
    // otherwise wait for good.
    letGo()
    await Promise.all(running)
    server.clearFaults()
    // Whatever still waits goes out when its user is back.
    for (const user of USERS) {
      await host.signIn(server, user)
      await bridge.offline.synchronize()
    }

    const arrived = server.received('POST /').flatMap(({ body, userId }) => {
      const [mark, author] = MARK.exec(JSON.stringify(body ?? '')) ?? []
      const sender = company.users.find(userId)?.username
      return mark ? [{ mark, author, sender }] : []
    })
    // A command that arrives twice counts once, by its mark, but each arrival under another name
    // is listed.
    return {
      commands: new Set(arrived.map(({ mark }) => mark)).size,
      underOtherNames: arrived.filter(({ author, sender }) => author !== sender),
    }
  } finally {
    await host.close()
    await server.close()
  }
}

const numberIn = (mark: string) => Number(/\d+$/.exec(mark))

type Command = Pick<KestavRequest, 'path'> & { body: Record<string, JsonValue> }

async function send({ kestav, customerRecovery, stockRecovery }: Bridge, { path, body }: Command): Promise<void> {
  const reply = await kestav.request({ method: 'POST', path, body })
  if (!reply.ok || !reply.customerCommandScope) return
  const journal = body.operation_id ? stockRecovery : customerRecovery
  const key = String(body.operation_id ?? body.idempotency_key)
  await journal.acknowledge({ key, path, scope: reply.customerCommandScope })
}

const commands: ((mark: string) => Command)[] = [
  // A journal holds one command for each customer or place, so each concerns another one.
  (name) => ({
    path: '/api/v1/desktop/customers/commands',
    body: {
      operation: 'update',
      idempotency_key: randomUUID(),
      id: numberIn(name),
      data: { name, phone: '07701234567', phone2: '', city: '', address: '', notes: '' },
    },
  }),
  (reason) => ({
    path: '/api/v1/desktop/stock-operations/warehouse/locations',
    body: {
      operation_id: randomUUID(),
      reason,
      name: reason,
      code: `W${numberIn(reason)}`,
      branch_id: 1,
      warehouse_kind: 'main',
    },
  }),
  (notes) => ({
    path: '/api/finance/commands',
    body: {
      operation: 'voucher.create',
      idempotency_key: randomUUID(),
      category: 'other_income',
      amount: 1_000,
      treasury_account_id: 1,
      branch_id: 1,
      transaction_date: '2026-01-05',
      notes,
    },
  }),
  (title) => ({
    path: '/hr/api/commands',
    body: { id: randomUUID(), action: 'resource.record', payload: { person_id: 1, kind: 'note', title } },
  }),
]
