import type { z } from 'zod'
import type { Permission } from '../../../shared/session'
import type { Company } from '../company/company'
import type { User } from '../company/records'
import { isAllowed } from '../company/staff'
import { forbidden, invalid } from './refusal'
import type { ReceivedRequest } from './request'
import type { Session } from './sessions'

/** The query of a request. An empty text always means "no filter". */
export class Query {
  constructor(private readonly values: ReceivedRequest['query']) {}

  text(name: string) {
    return this.list(name)[0]?.trim() ?? ''
  }

  number(name: string): number | null {
    const text = this.text(name)
    if (!text) return null
    const number = Number(text)
    if (!Number.isFinite(number)) throw invalid('البيانات المدخلة غير صحيحة.')
    return number
  }

  flag(name: string) {
    return ['1', 'true'].includes(this.text(name))
  }

  list(name: string) {
    return [this.values[name] ?? []].flat().filter(Boolean)
  }
}

/** One request on its way through its handler. */
export class Call {
  readonly query: Query
  /** Headers that the reply is to carry besides its content type. */
  readonly replyHeaders: Record<string, string> = {}

  constructor(
    readonly company: Company,
    readonly request: ReceivedRequest,
    private readonly parts: Record<string, string>,
    private readonly signedIn: Session | null,
  ) {
    this.query = new Query(request.query)
  }

  /** The number that stands in the path, as in `/orders/details/{id}`. */
  id(name = 'id') {
    return Number(this.word(name))
  }

  /** The word that stands in the path, as in `/transfers/{id}/{action:approve|cancel}`. */
  word(name: string) {
    const part = this.parts[name]
    if (part === undefined) throw new Error(`the path has no {${name}}`)
    return part
  }

  /** The body, checked and converted. One that does not fit is refused with the schema's own message if it is Arabic. */
  read<Schema extends z.ZodType>(schema: Schema): z.output<Schema> {
    const read = schema.safeParse(this.request.body ?? {})
    if (read.success) return read.data
    const message = read.error.issues[0]?.message ?? ''
    throw invalid(/[\u0600-\u06FF]/.test(message) ? message : 'البيانات المدخلة غير صحيحة.')
  }

  get session(): Session {
    if (!this.signedIn) throw new Error('nobody need be signed in for this route')
    return this.signedIn
  }

  get user(): User {
    return this.company.users.get(this.session.userId)
  }

  can(permission: Permission) {
    return isAllowed(this.company, this.user, permission)
  }

  /** Refuses the request unless the user holds all of these. */
  need(...permissions: Permission[]) {
    if (!permissions.every((permission) => this.can(permission))) throw forbidden()
  }

  /** The branch that the user works in, or null for all of them; always null while the branches work as one. */
  get branchId(): number | null {
    return this.company.settings.multiBranch ? this.session.branchId : null
  }

  /** Whether the user sees this branch's records now. Records of no branch belong to everybody. */
  sees(branchId: number | null) {
    return branchId === null || this.branchId === null || this.branchId === branchId
  }

  /** The branch in which something new is made: the one asked for, else the user's. */
  branchFor(asked?: number | null) {
    return this.company.branches.get(asked || this.branchId || this.user.branch_id).id
  }

  /** Runs a command once under its idempotency key; see `CommandKeys`. */
  once<Result>(key: string, content: unknown, apply: () => Result): Result {
    return this.company.keys.once(key, content, apply)
  }
}
