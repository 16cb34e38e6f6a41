import { expect, test } from 'vitest'
import { KestavApiError } from '../../api/errors'
import {
  afterFailure,
  COMMAND_RULES,
  type CommandRuleName,
  type CommandState,
  inOtherBranch,
  newCommand,
  nextCommand,
  outlivesForm,
  reopened,
  repeatsOnly,
} from './command'

type Body = { amount: number }
type Fate = 'works' | 'refused' | 'forbidden' | 'lost on the way' | 'lost on the way back'

/** Books what it is sent; for most rules it knows a key again. */
class Company {
  readonly booked: Body[] = []
  private readonly known = new Map<string, Body>()
  constructor(private readonly rule: CommandRuleName) {}

  answer(fate: Fate, key: string, body: Body) {
    const isKeyed = !['reread', 'unkeyed'].includes(this.rule)
    if (fate === 'lost on the way') throw new KestavApiError('network')
    if (fate === 'forbidden') throw new KestavApiError('forbidden', { status: 403 })
    const before = isKeyed ? this.known.get(key) : undefined
    if (before && before.amount !== body.amount) throw new KestavApiError('conflict', { status: 409 })
    if (!before && fate === 'refused') throw new KestavApiError('validation', { status: 422 })
    if (!before) this.booked.push(body)
    this.known.set(key, body)
    if (fate === 'lost on the way back') throw new KestavApiError('timeout')
  }
}

/** A form in which somebody types an amount, saves, closes and opens it again. */
class Form {
  state: CommandState<Body> = newCommand()
  private readonly company
  constructor(private readonly rule: CommandRuleName) {
    this.company = new Company(rule)
  }
  get booked() {
    return this.company.booked.map(({ amount }) => amount)
  }
  /** What the form says about the attempts so far. */
  get isOpen() {
    return this.state.openSince !== null
  }
  async save(amount: number, fate: Fate = 'works') {
    if (this.isOpen && COMMAND_RULES[this.rule].meanwhile === 'reread') return
    const command = nextCommand(this.rule, this.state, () => ({ amount }))
    try {
      this.company.answer(fate, command.key, command.body)
      this.state = newCommand()
    } catch (error) {
      this.state = await afterFailure(this.rule, this.state, command, error)
    }
  }
  reopen() {
    this.state = outlivesForm(this.state) ? reopened(this.rule, this.state) : newCommand()
  }
}

/** Those whose end the host's journal tells are tried with the real one, in the browser. */
const rules = (Object.keys(COMMAND_RULES) as CommandRuleName[]).filter((name) => !['stock', 'storage'].includes(name))
const repeating = rules.filter((name) => COMMAND_RULES[name].meanwhile === 'repeat')

test.each(rules)('%s: after a clear refusal the corrected command is booked once', async (rule) => {
  const form = new Form(rule)
  await form.save(9_000, 'refused')
  expect(form.isOpen).toBe(false)
  await form.save(300)
  expect(form.booked).toEqual([300])
})

test.each(repeating)('%s: only the same command follows a lost answer, whatever was typed since', async (rule) => {
  for (const fate of ['lost on the way', 'lost on the way back'] as const) {
    const form = new Form(rule)
    await form.save(300, fate)
    expect(repeatsOnly(rule, form.state)).toBe(true)
    form.reopen()
    await form.save(250)
    expect(form.booked).toEqual([300])
    expect(form.isOpen).toBe(false)
  }
})

test.each(repeating.filter((rule) => rule !== 'shift'))(
  '%s: a repeat that is refused for a missing right leaves it open',
  async (rule) => {
    const form = new Form(rule)
    await form.save(300, 'lost on the way back')
    await form.save(300, 'forbidden')
    expect(form.isOpen).toBe(true)
    await form.save(250)
    expect(form.booked).toEqual([300])
  },
)

test('hr: an attempt that may have arrived is never booked beside a changed one', async () => {
  const form = new Form('hr')
  await form.save(300, 'lost on the way back')
  await form.save(250)
  expect(form.booked).toEqual([300])
})

test.each(['hr', 'unkeyed'] as const)(
  '%s: a form that is opened again says once that the last attempt may have arrived',
  async (rule) => {
    const form = new Form(rule)
    await form.save(300, 'lost on the way')
    form.reopen()
    expect(form.isOpen).toBe(true)
    form.reopen()
    expect(form.isOpen).toBe(false)
  },
)

test('reread: nothing goes out before the record has been read again, also from a new form', async () => {
  const form = new Form('reread')
  await form.save(300, 'lost on the way back')
  form.reopen()
  await form.save(300)
  expect(form.booked).toEqual([300])
})

test.each(rules.filter((rule) => !['reread', 'unkeyed'].includes(rule)))(
  '%s: what may have arrived is not repeated from another branch, and a refused command begins anew there',
  async (rule) => {
    const form = new Form(rule)
    await form.save(300, 'refused')
    expect(inOtherBranch(rule, form.state).key).not.toBe(form.state.key)
    await form.save(300, 'lost on the way back')
    expect(() => inOtherBranch(rule, form.state)).toThrow('فرع آخر')
  },
)
