import { expect, test } from 'vitest'
import type { KestavFailure } from '../../../shared/ipc'
import { fateOf } from '../../../shared/refusals'
import { apiErrorFromFailure, KestavApiError } from '../../api/errors'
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
  save(amount: number, fate: Fate = 'works') {
    if (this.isOpen && COMMAND_RULES[this.rule].meanwhile === 'reread') return
    const command = nextCommand(this.rule, this.state, () => ({ amount }))
    try {
      this.company.answer(fate, command.key, command.body)
      this.state = newCommand()
    } catch (error) {
      this.state = afterFailure(this.rule, this.state, command, error)
    }
  }
  reopen() {
    this.state = outlivesForm(this.state) ? reopened(this.rule, this.state) : newCommand()
  }
}

const rules = Object.keys(COMMAND_RULES) as CommandRuleName[]
const repeating = rules.filter((name) => COMMAND_RULES[name].meanwhile === 'repeat')

const failed = (failure: KestavFailure['failure'], status?: number, source?: 'host'): KestavFailure => ({
  ok: false,
  failure,
  status,
  source,
})
/** Whose commands the host sends again by itself, or keeps for the user to do so. */
const kept = rules.filter((name) => COMMAND_RULES[name].kind === 'kept')

test.each<[string, KestavFailure, CommandRuleName[]]>([
  ['refused by the host', failed('http', 409, 'host'), []],
  ['refused by the server', failed('http', 422), []],
  ['forbidden', failed('http', 403), []],
  ['signed out', failed('http', 401), kept],
  ['put off', failed('http', 429), kept],
  ['failed on the server', failed('http', 503), rules.filter((name) => name !== 'shift')],
  ['cut off', failed('network'), rules],
  ['out of time', failed('timeout'), rules],
  ['answered with nothing', failed('invalid_response', 200), rules],
])('%s: the form says what the host does, and the next one knows of it', (_name, answer, open) => {
  const after = (rule: CommandRuleName) =>
    afterFailure(rule, newCommand(), { key: 'one', body: { amount: 300 } }, apiErrorFromFailure(answer))
  expect(rules.filter((rule) => after(rule).openSince !== null)).toEqual(open)
  const next = (rule: CommandRuleName) => (outlivesForm(after(rule)) ? reopened(rule, after(rule)) : newCommand())
  expect(rules.filter((rule) => next(rule).openSince !== null)).toEqual(open)
  expect(fateOf(answer, 'kept', false) === 'open').toBe(open.includes('hr'))
})

test.each(rules)('%s: after a clear refusal the corrected command is booked once', (rule) => {
  const form = new Form(rule)
  form.save(9_000, 'refused')
  expect(form.isOpen).toBe(false)
  form.save(300)
  expect(form.booked).toEqual([300])
})

test.each(repeating)('%s: only the same command follows a lost answer, whatever was typed since', (rule) => {
  for (const fate of ['lost on the way', 'lost on the way back'] as const) {
    const form = new Form(rule)
    form.save(300, fate)
    expect(repeatsOnly(rule, form.state)).toBe(true)
    form.reopen()
    form.save(250)
    expect(form.booked).toEqual([300])
    expect(form.isOpen).toBe(false)
  }
})

test.each(repeating.filter((rule) => rule !== 'shift'))(
  '%s: a repeat that is refused for a missing right leaves it open',
  (rule) => {
    const form = new Form(rule)
    form.save(300, 'lost on the way back')
    form.save(300, 'forbidden')
    expect(form.isOpen).toBe(true)
    form.save(250)
    expect(form.booked).toEqual([300])
  },
)

test('hr: an attempt that may have arrived is never booked beside a changed one, whose refusal says nothing of it', () => {
  const form = new Form('hr')
  form.save(300, 'lost on the way back')
  form.save(250)
  expect(form.booked).toEqual([300])
  expect(form.isOpen).toBe(true)
  form.reopen()
  form.save(250, 'refused')
  expect(form.isOpen).toBe(true)
})

test('hr: pressed again, what may have arrived goes out with the time of its first attempt', () => {
  const sent = { event: 'check_in', at: '08:00' }
  const open = { key: 'one', sent, isRunning: false, openSince: 1 }
  const press = (event: string) =>
    nextCommand(
      'hr',
      open,
      () => ({ event, at: '08:01' }),
      (body) => body.event,
    ).body
  expect(press('check_in')).toBe(sent)
  expect(press('check_out')).toEqual({ event: 'check_out', at: '08:01' })
})

test.each(['hr', 'unkeyed'] as const)(
  '%s: a form that is opened again says once that the last attempt may have arrived',
  (rule) => {
    const form = new Form(rule)
    form.save(300, 'lost on the way')
    form.reopen()
    expect(form.isOpen).toBe(true)
    form.reopen()
    expect(form.isOpen).toBe(false)
  },
)

test('reread: nothing goes out before the record has been read again, also from a new form', () => {
  const form = new Form('reread')
  form.save(300, 'lost on the way back')
  form.reopen()
  form.save(300)
  expect(form.booked).toEqual([300])
})

test.each(rules.filter((rule) => !['reread', 'unkeyed'].includes(rule)))(
  '%s: what may have arrived is not repeated from another branch, and a refused command begins anew there',
  (rule) => {
    const form = new Form(rule)
    form.save(300, 'refused')
    expect(inOtherBranch(rule, form.state).key).not.toBe(form.state.key)
    form.save(300, 'lost on the way back')
    expect(() => inOtherBranch(rule, form.state)).toThrow('فرع آخر')
  },
)
