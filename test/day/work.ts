/*
 * Defines the kinds of work a user does at a desk, from a sale to a stocktaking count. For each
 * kind, fill reads what the window shows, settles the content and returns a form, or null when
 * something needed is missing. The form's save sends that content, as often as it is pressed, and
 * turns the answer into what the user is told; inBooks then looks the record up in the company's
 * own data. The two meet through the number given to fill, which goes into a price, a name or a
 * note, so it must differ from form to form.
 */
import { randomUUID } from 'node:crypto'
import { isDeepStrictEqual } from 'node:util'
import type { Company } from '../../dev/server/company/company'
import { moveStock, quantityOf } from '../../dev/server/company/products'
import type { Random } from '../../dev/server/company/random'
import type { OrderItem } from '../../dev/server/company/records'
import { vouchersOf } from '../../dev/server/finance/vouchers'
import { hrOf } from '../../dev/server/hr/records'
import { auditsOf } from '../../dev/server/inventory/inventoryAudit'
import { documentsOf } from '../../dev/server/inventory/stockOperations'
import { auditBase } from '../../shared/auditRequests'
import type { JsonValue, KestavRequest, KestavResponse } from '../../shared/ipc'
import type { OfflineSaleItem } from '../../shared/offline'
import { HOST_KILLED } from '../kill/killableHost'
import { type Account, ALL_BRANCHES, type Desk, type Told, toldOf } from './desk'
import type { Staff } from './staff'

type Body = Record<string, JsonValue>

/** Where something is done, and with what. */
type Place = { desk: Desk; company: Company; random: Random; staff: Staff }

/** A filled form: pressed again, it sends the same under the same key. */
export type Form = {
  /**
   * With isRepeat set, a refusal has to hold for the earlier attempts too before the user is told
   * 'refused', since one of those may have got through.
   */
  save(isRepeat: boolean): Promise<Told>
  /** Under which the device may keep it. */
  key?: string
  /** What every request that carries it holds, word for word. */
  trace: string
  /** How often the books hold it, and in how far it is not as it should be. */
  inBooks(): { count: number; problem?: string | undefined }
}

/** Opens a form and fills it, or gives null when the window has nothing to work with. */
export type Work = {
  name: string
  /** Where its requests arrive. */
  paths: string[]
  /**
   * A null is no failure: the desk may be without data, stock or a free line just then.
   */
  fill(place: Place, number: number): Promise<Form | null>
}

/**
 * The checks below are chains of && and ||, which give false when nothing is wrong; that becomes
 * undefined here, so a problem is either a text or absent.
 */
const found = (count: number, problem?: string | false) => ({ count, problem: problem || undefined })
/**
 * The full stop closes the number: "note 1" would also be found within "note 12.", but "note 1."
 * is not.
 */
const text = (name: string, number: number) => `${name} ${number}.`

/** The branch in which the user's new records are made. */
const homeOf = (company: Company, { person, branch }: Desk) => branch || company.userNamed(person ?? '').branch_id

type PosProduct = { id: number; price: number; has_colors: boolean }

/** Goods that nobody counts, from the third page of the list on. */
async function goods({ desk, company, random }: Place, isHeld: boolean): Promise<OfflineSaleItem | null> {
  // Products with colours are left out, because the forms that use these goods name no colour.
  const page = await desk.read<{ rows: PosProduct[] }>('/pos/api/products', { page: 3, page_size: 100 })
  const products = (page?.rows ?? []).filter(({ has_colors }) => !has_colors)
  if (!products.length) return null
  const qty = random.between(1, 2)
  if (!isHeld) {
    const { id, price } = random.pick(products)
    return { product_id: id, qty, price }
  }
  const { stock } = await desk.bridge.offline.status()
  // The row must cover the whole quantity and its product must be on the page just read, which is
  // where the price comes from.
  const row = stock?.rows.find(
    ({ available, productId }) => available >= qty && products.some(({ id }) => id === productId),
  )
  const product = products.find(({ id }) => id === row?.productId)
  if (product) return { product_id: product.id, qty, price: product.price }
  // A reservation needs the server and one definite branch. It is made for a later form: this one
  // still gets null, even when the reservation succeeds.
  if (!desk.isOnline || desk.branch === ALL_BRANCHES) return null
  const { id } = random.pick(products)
  // Comes before the reservation, so that the branch has enough to set aside.
  restock(company, id, desk.branch)
  await desk.bridge.offline.reserveStock([{ product_id: id, qty: random.between(3, 8) }]).catch(() => {})
  return null
}

/** However long the day is, no branch runs out. */
function restock(company: Company, productId: number, branch_id: number) {
  const product = company.products.get(productId)
  // With 20 or fewer left, 100 are added: 20 become 120, while 21 stay as they are.
  if (quantityOf(product, branch_id) > 20) return
  const description = 'بضاعة جديدة'
  moveStock(company, { product, branch_id, change: 100, type: 'opening', description })
  // The books must follow the goods, or the value of the inventory would no longer fit the
  // quantity: 100 pieces bought at 500 are posted as 50,000.
  const amount = 100 * product.buy_price
  company.books.post({ debit: 'inventory', credit: 'opening', amount, description, branch_id })
}

/** At the till: through the server, or out of the device's own stock while it is away. */
const sale: Work = {
  name: 'sale',
  paths: ['/pos/create-order', '/api/v1/desktop/sync/pos-sale'],
  async fill(place, number) {
    const { desk, company, random } = place
    const user = company.userNamed(desk.person ?? '')
    const branch = homeOf(company, desk)
    // Settled once for the form. A sale begun on the device's own stock stays there, even if the
    // server is back when it is saved.
    const isReserved = !desk.isOnline || random.chance(0.3)
    const item = await goods(place, isReserved)
    const [customer] = (await desk.read<{ id: number; name: string }[]>('/pos/search-customer', { q: '077' })) ?? []
    // At all branches desk.branch is 0, so an account whose branch_id is null doesn't match and
    // the sale goes on credit.
    const account = (await desk.accounts()).find(({ type, branch_id }) => type === 'cash' && branch_id === desk.branch)
    if (!item || !customer) return null
    // Done in the branch where the sale will be booked, which for a user at all branches is his
    // own.
    restock(company, item.product_id, branch)
    // Each sale has a price of its own, by which the invoices are told apart.
    const price = 1_000_000 + number
    const items = [{ ...item, price }]
    const id = randomUUID()
    const isPaid = account !== undefined && random.chance(0.5)
    // Set once the device has the sale, or may have it. From then on each repeat goes to the
    // device, even with the server there, so that one sale doesn't take two ways.
    let isKeptHere = false

    return {
      key: id,
      trace: `"price":${price}`,
      async save(isRepeat) {
        // Straight to the server only when the page believes it is there, the goods are not from
        // the device's stock and no earlier attempt went to the device. The same id goes along on
        // either way, here as submission_token.
        if (desk.isOnline && !isReserved && !isKeptHere) {
          const lines = items.map((line) => ({ ...line, color: '' }))
          const body = { customer_id: customer.id, items: lines, discount_amount: 0, submission_token: id }
          const reply = await desk.post('/pos/create-order', {
            ...body,
            ...(desk.branch && { branch_id: desk.branch }),
          })
          return toldOf(reply, 'keyed', isRepeat)
        }
        // The total must fit the single line: 2 pieces in sale 7 cost 2 × 1,000,007 = 2,000,014.
        const input = {
          kind: 'pos' as const,
          customerId: customer.id,
          customerName: customer.name,
          items,
          discount: 0,
          total: item.qty * price,
          ...(isPaid
            ? { payment: 'cash' as const, accountId: account.id }
            : { payment: 'credit' as const, accountId: null }),
        }
        const told = await keptHere(desk.bridge.offline.savePosSale(id, input), isRepeat)
        // A first attempt is 'open' when the host died in the middle, so the device may hold the
        // sale. On a repeat any failure comes out as 'open', which proves nothing, so the mark is
        // left as it was.
        isKeptHere ||= told === 'queued' || (told === 'open' && !isRepeat)
        // Not awaited: the user has his answer once the device holds the sale, and a failed
        // synchronization doesn't change it.
        if (told === 'queued') void desk.bridge.offline.synchronize().catch(() => {})
        return told
      },
      inBooks() {
        // Found by price alone. More than one order here means that the same sale was booked
        // twice.
        const orders = company.orders.rows.filter((order) => order.items.some((line) => line.price === price))
        const [order] = orders
        const isElsewhere = order && (order.branch_id !== branch || order.user_id !== user.id)
        const isOther = order && !isDeepStrictEqual(order.items.map(goodsOf), [{ ...item, price }])
        const paid = order?.payments.map((payment) => payment.amount) ?? []
        // The request to /pos/create-order says nothing of payment, so this is compared only for a
        // sale that went through the device: one payment of the full total, or none on credit.
        const isPaidOtherwise = isKeptHere && !isDeepStrictEqual(paid, isPaid ? [item.qty * price] : [])
        return found(
          orders.length,
          (isElsewhere && 'in another branch or name') ||
            (isOther && `other goods: ${JSON.stringify(order.items)}`) ||
            (order && isPaidOtherwise && `paid with ${paid}`),
        )
      },
    }
  },
}

/**
 * Brings a booked line into the shape of the form's item, so that the two can be compared whole.
 */
const goodsOf = ({ product_id, quantity, price }: OrderItem) => ({ product_id, qty: quantity, price })

/** What the host keeps by itself is never half done, unless the host is gone. Its no tells nothing of an earlier attempt. */
const keptHere = (kept: Promise<unknown>, isRepeat: boolean): Promise<Told> =>
  kept.then(
    () => 'queued',
    ({ message }) => (isRepeat || message === HOST_KILLED ? 'open' : 'refused'),
  )

/** Goods for a supplier, kept on the device first. */
const supplierSale: Work = {
  name: 'supplier sale',
  paths: ['/api/v1/desktop/sync/supplier-sale'],
  async fill(place, number) {
    const { desk, company } = place
    // Always from the device's own stock. When nothing fitting is reserved yet, goods may reserve
    // some for the next time and this form is not filled.
    const item = await goods(place, true)
    if (!item) return null
    const note = text('supplier', number)
    const branch = homeOf(company, desk)
    // The form has no key, since saveSupplierDraft is given none. The note alone ties the draft to
    // its sale.
    return {
      trace: note,
      async save(isRepeat) {
        const draft = { supplierId: 1, supplierName: company.suppliers.get(1).name, items: [item], note }
        const kept = desk.bridge.offline.saveSupplierDraft({ ...draft, stockMode: 'reserved' })
        const told = await keptHere(kept, isRepeat)
        if (desk.isOnline) void desk.bridge.offline.synchronize().catch(() => {})
        return told
      },
      inBooks() {
        const sales = company.supplierPayments.rows.filter((payment) => payment.note === note)
        // The entry is found through the document number of the sale. Without a sale the search is
        // for 'none', and its result is not used, because the check below starts with the number
        // of sales.
        const entry = company.books.entries.find(({ description }) =>
          description.includes(sales[0]?.document_number ?? 'none'),
        )
        const amount = sales[0]?.amount
        return found(
          sales.length,
          sales.length > 0 &&
            ((entry?.branch_id !== branch && 'in another branch') ||
              (amount !== item.qty * item.price && `worth ${amount}`)),
        )
      },
    }
  },
}

/** A voucher: a draft, which the device may keep, or one that moves money at once. */
const voucher = (intent: 'draft' | 'post'): Work => ({
  name: `${intent} voucher`,
  paths: ['/api/finance/commands'],
  async fill({ desk, company }, number) {
    const meta = await desk.read<{ data: { accounts: Account[] } }>('/api/finance/meta')
    const account = meta?.data.accounts.find(({ branch_id }) => branch_id === homeOf(company, desk))
    if (!account) return null
    const notes = text('voucher', number)
    const user = company.userNamed(desk.person ?? '')
    // Built once, outside save, so a repeat carries the same idempotency_key and the same amount.
    // For number 12 that is 1,012.
    const body = {
      ...{
        operation: 'voucher.create',
        idempotency_key: randomUUID(),
        category: 'other_income',
        amount: 1_000 + number,
        intent,
      },
      treasury_account_id: account.id,
      branch_id: account.branch_id,
      transaction_date: '2026-01-05',
      notes,
    }
    return {
      trace: notes,
      save: async (isRepeat) => toldOf(await desk.post('/api/finance/commands', body), 'keyed', isRepeat),
      inBooks() {
        const vouchers = vouchersOf(company).rows.filter((row) => row.notes === notes)
        const [row] = vouchers
        const isElsewhere = row && (row.branch_id !== account.branch_id || row.audit[0]?.created_by !== user.id)
        // A draft must still be a draft and a posted one posted: a draft that has moved money is
        // as wrong as a posting that stopped halfway.
        const isOther = row && row.status !== (intent === 'post' ? 'posted' : 'draft')
        return found(
          vouchers.length,
          (isElsewhere && 'in another branch or name') ||
            (isOther && row.status) ||
            (row && row.amount !== 1_000 + number && `over ${row.amount}`),
        )
      },
    }
  },
})

const HR = '/hr/api/commands'

/** An HR form keeps its id until it has succeeded. */
function hrForm(desk: Desk, action: string, payload: Body): Pick<Form, 'key' | 'save'> {
  // Made when the form is filled and not in save; with a new id for each attempt, a repeat would
  // be a second command.
  const id = randomUUID()
  return {
    key: id,
    // As 'kept', a failure that doesn't settle the matter may be told as 'kept' and not 'open',
    // unless the reply has a source or the host was killed.
    save: async (isRepeat) => toldOf(await desk.post(HR, { id, action, payload }), 'kept', isRepeat),
  }
}

const note: Work = {
  name: 'note',
  paths: [HR],
  async fill({ desk, staff, company }, number) {
    const person = staff.of(desk)
    const title = text('note', number)
    return {
      trace: title,
      ...hrForm(desk, 'resource.record', { person_id: person.id, kind: 'note', title }),
      inBooks: () => found(hrOf(company).resources.rows.filter(({ detail }) => detail.title === title).length),
    }
  },
}

const newEmployee: Work = {
  name: 'new employee',
  paths: [HR],
  async fill({ desk, company }, number) {
    const name = text('employee', number)
    const branch_id = homeOf(company, desk)
    return {
      trace: name,
      ...hrForm(desk, 'employee.create', { name, joined_on: '2026-01-05', branch_id }),
      // Looks at everybody of that name, so a second copy in a wrong branch is noticed as well as
      // the first.
      inBooks() {
        const people = company.people.rows.filter((person) => person.name === name)
        return found(people.length, people.some((person) => person.branch_id !== branch_id) && 'in another branch')
      },
    }
  },
}

type StaffFile = { person: Body; attendance: { id: number | null; check_in: string; check_out: string } | null }
const EDITED = ['phone', 'phone2', 'address', 'emergency_phone', 'emergency_name', 'notes'] as const
const SENT = ['name', 'code', 'email', 'job_title', ...EDITED]

/** Changes one field of somebody's file; the form sends all of them as it has read them. */
const edit: Work = {
  name: 'edit',
  paths: [HR],
  async fill({ desk, staff, company }, number) {
    // An earlier edit that waits for the user would not fit any more after a newer one.
    const { available, conflicts } = await desk.bridge.offline.status()
    // Without a readable store it can't be known whether an edit is waiting, so that stops the
    // form just as a conflict does.
    if (!available || conflicts) return null
    const { id, edited } = staff.of(desk)
    const file = await desk.read<StaffFile>(`/hr/api/people/${id}`)
    // Each field of a file is edited once at most. No later edit overwrites it, and inBooks can go
    // by the value the file holds in the end.
    const field = EDITED.find((name) => !edited.has(name))
    if (!file || !field) return null
    // Taken as soon as the form is filled, so another form filled before this one is saved picks a
    // different field.
    edited.add(field)
    const value = text('edit', number)
    const shown = Object.fromEntries(SENT.map((name) => [name, file.person[name] ?? '']))
    // The other fields go back as they were read, with the version they were read at; a file
    // without a version sends 0.
    const payload = { ...shown, [field]: value, person_id: id, version: file.person.version ?? 0 }
    const form = hrForm(desk, 'employee.update', payload)
    return {
      trace: value,
      ...form,
      save(isRepeat) {
        // The device can't remember this one, and may go on showing the file without it: nobody edits it here again.
        if (desk.isDiskFull) for (const name of EDITED) edited.add(name)
        return form.save(isRepeat)
      },
      inBooks() {
        const person = { ...hrOf(company).files.get(id), ...company.people.get(id) }
        // A field holds one value, so this gives 0 or 1. An edit carried out twice would not show
        // here.
        return found(Number(person[field] === value))
      },
    }
  },
}

/** Somebody comes or goes, as his file says. */
const attendance: Work = {
  name: 'attendance',
  paths: [HR],
  async fill({ desk, staff, company }) {
    const { id, events } = staff.of(desk)
    const file = await desk.read<StaffFile>(`/hr/api/people/${id}`)
    if (!file) return null
    // Here means come and not yet gone. A day with both times, or with none, leads to a new
    // check_in.
    const isHere = file.attendance?.check_in && !file.attendance.check_out
    const event = isHere ? 'check_out' : 'check_in'
    // Each event happens once for an employee. A second check_out, for instance, gives no form.
    if (events.has(event)) return null
    events.add(event)
    // The moment the form was filled, not the one it was sent: a command that waits on the device,
    // or is repeated, keeps its time.
    const occurred_at = new Date().toISOString()
    return {
      trace: `"occurred_at":"${occurred_at}"`,
      ...hrForm(desk, 'attendance.record', {
        person_id: id,
        event,
        occurred_at,
        ...(!desk.isOnline && { source: 'offline' }),
      }),
      inBooks() {
        const records = hrOf(company).attendance.rows.filter(({ person_id }) => person_id === id)
        const time = event === 'check_in' ? 'check_in_at' : 'check_out_at'
        // The form's time is cut to whole seconds before comparing: 08:00:05.678 is looked for as
        // 08:00:05.000.
        return found(records.filter((record) => Date.parse(record[time] ?? '') === seconds(occurred_at)).length)
      },
    }
  },
}
/** The books leave out the milliseconds. */
const seconds = (moment: string) => Math.floor(Date.parse(moment) / 1000) * 1000

/** A command that the host writes down before it leaves. The page takes note of its confirmation. */
function journalled(desk: Desk, key: string, request: KestavRequest): Pick<Form, 'key' | 'save'> {
  return {
    key,
    async save(isRepeat) {
      const reply = await desk.ask(request)
      // Before the user is told anything, the confirmation goes back to the journal, under the key
      // the command was sent with.
      if (reply.ok) await acknowledge(desk, request, reply)
      return toldOf(reply, 'kept', isRepeat)
    },
  }
}

export async function acknowledge({ bridge }: Desk, { path, body }: KestavRequest, reply: KestavResponse) {
  const { operation_id, idempotency_key } = body as Body
  if (!reply.ok || !reply.customerCommandScope) return
  // Stock commands carry an operation_id and customer commands an idempotency_key; that decides
  // both the journal and the key. A body with both would go to the stock journal.
  const journal = operation_id ? bridge.stockRecovery : bridge.customerRecovery
  const key = String(operation_id ?? idempotency_key)
  // A confirmation that fails is let go, for the command itself has succeeded. finishWork goes
  // through the same two journals later.
  await journal.acknowledge({ key, path, scope: reply.customerCommandScope }).catch(() => {})
}

const CUSTOMERS = '/api/v1/desktop/customers/commands'
const customer: Work = {
  name: 'customer',
  paths: [CUSTOMERS],
  async fill({ desk, company }, number) {
    const name = text('customer', number)
    // Number 12 gives 07701000012. The added million keeps the length the same as long as the
    // number is below nine million.
    const data = { name, phone: `0770${1_000_000 + number}`, phone2: '', city: '', address: '', notes: '' }
    const idempotency_key = randomUUID()
    const body = { operation: 'create', idempotency_key, data }
    return {
      trace: name,
      ...journalled(desk, idempotency_key, { method: 'POST', path: CUSTOMERS, body }),
      inBooks: () => found(company.customers.rows.filter((row) => row.name === name).length),
    }
  },
}

const STOCK = '/api/v1/desktop/stock-operations'
type StockRow = { product_id: number; variant_name: string; available: number }
const transfer: Work = {
  name: 'transfer',
  paths: [STOCK],
  async fill({ desk, company, random }, number) {
    const from = homeOf(company, desk)
    const query = { kind: 'branch', location: `branch:${from}`, page: 3, page_size: 100 }
    const stocks = await desk.read<{ data: { items: StockRow[] } }>(`${STOCK}/stocks`, query)
    // At most 3 are moved, so a row with more than 3 is not emptied by this transfer: from 4, at
    // least 1 stays.
    const rows = stocks?.data.items.filter(({ available }) => available > 3) ?? []
    if (!rows.length) return null
    const { product_id, variant_name } = random.pick(rows)
    const quantity = random.between(1, 3)
    const reason = text('transfer', number)
    const operation_id = randomUUID()
    // Goods go between branches 1 and 2: 3 - 1 is 2, and 3 - 2 is 1. Any other home branch would
    // give a wrong destination.
    const body = {
      operation_id,
      reason,
      from_location: `branch:${from}`,
      to_location: `branch:${3 - from}`,
      lines: [{ product_id, variant_name, quantity }],
    }
    return {
      trace: reason,
      ...journalled(desk, operation_id, { method: 'POST', path: `${STOCK}/branch/transfers`, body }),
      inBooks() {
        const transfers = documentsOf(company).transfers.rows.filter((row) => row.note === reason)
        const lines = transfers[0]?.lines.map((line) => [line.product_id, line.option, line.quantity])
        // The books call the variant option and the reason note. Without a transfer there are no
        // lines to compare, and the count of 0 says it all.
        const isOther = lines && !isDeepStrictEqual(lines, [[product_id, variant_name, quantity]])
        return found(transfers.length, isOther && `other goods: ${JSON.stringify(lines)}`)
      },
    }
  },
}

const AUDIT = `${auditBase}/1`
type AuditDetails = { data: { line: { version: number } } }

/** Counts a line of the stocktaking that is under way; some lines are downloaded first, to be counted anywhere. */
const count: Work = {
  name: 'count',
  paths: [AUDIT],
  async fill({ desk, staff, random, company }, number) {
    // The line is used up from here on, even if a later step gives null.
    const line_id = staff.nextLine(desk)
    if (!line_id) return null
    if (desk.isOnline && random.chance(0.5))
      await auditCommand(desk, { action: 'prepare_offline', line_ids: [line_id] })
    // Read after the download, as the version is needed for both commands that follow.
    const details = await desk.read<AuditDetails>(`${AUDIT}/lines/${line_id}/details`)
    if (!details) return null
    const { version } = details.data.line
    // Counting has to be begun first: the answer brings the ticket that save_count hands back. It
    // is null when the answer has none.
    const begun = await auditCommand(desk, { action: 'begin_count', line_id, version })
    if (!begun.ok) return null
    const { ticket = null } = (begun.data as { data: Body }).data
    const notes = text('count', number)
    const idempotency_key = randomUUID()
    const quantity = random.between(0, 9)
    const asked = { action: 'save_count', line_id, version, ticket, quantity, notes }
    return {
      key: idempotency_key,
      trace: notes,
      // The key is passed in, since auditCommand would otherwise make a new one each time and a
      // repeat would be another count.
      save: async (isRepeat) => toldOf(await auditCommand(desk, asked, idempotency_key), 'kept', isRepeat),
      inBooks() {
        const counts = auditsOf(company).audits.flatMap(({ history }) =>
          history.filter(({ detail }) => detail.notes === notes),
        )
        // A count of 0 is a proper result, so the quantities are compared strictly and not by
        // whether there is one.
        const counted = counts[0]?.detail.after
        return found(counts.length, counts.length > 0 && counted !== quantity && `counted ${counted}`)
      },
    }
  },
}

async function auditCommand(desk: Desk, asked: Body, idempotency_key: string = randomUUID()): Promise<KestavResponse> {
  const reply = await desk.post(`${AUDIT}/commands`, { ...asked, idempotency_key })
  // An answer given by the device is not confirmed, because the count has yet to reach the server.
  // sendCounts confirms it once its retry succeeds.
  if (reply.ok && reply.source !== 'offline') await acknowledgeCount(desk, idempotency_key, reply)
  return reply
}

export async function acknowledgeCount(desk: Desk, key: string, reply: KestavResponse) {
  if (!reply.ok) return
  const { auditCommandPath: path = '', auditCommandScope: scope = '' } = reply
  // Goes through the page's ordinary requests and not through a journal of the bridge, as the
  // saved counts have no entry there. The reply is not looked at.
  await desk.post(`${auditBase}/local/actions`, { operation: 'ack', key, path, scope })
}

/**
 * Kinds that stand here more than once weigh more: in an even pick among the 16 entries, a sale
 * comes up 3 times in 16 and a transfer once.
 */
export const works: readonly Work[] = [
  sale,
  sale,
  sale,
  supplierSale,
  voucher('draft'),
  voucher('post'),
  note,
  newEmployee,
  edit,
  edit,
  attendance,
  attendance,
  customer,
  transfer,
  count,
  count,
]
