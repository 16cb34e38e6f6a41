import { z } from 'zod'
import type { Permission } from '../../../shared/session'
import { businessDate } from '../company/time'
import type { Call } from '../http/call'
import { rangeOf, type Scope } from '../reports/scope'

const PERIODS = ['today', 'yesterday', 'this_week', 'this_month', 'last_month', 'this_year', 'custom'] as const
const day = z.iso.date()

/** What the tools can be asked with; each names the ones that it takes. */
const PARAMETERS = {
  query: z.string().max(150).describe('نص البحث'),
  limit: z.int().min(1).max(50).describe('أقصى عدد نتائج'),
  period: z.enum(PERIODS),
  date_from: day.describe('مع custom'),
  date_to: day.describe('مع custom'),
  customer_id: z.int().min(1),
  product_id: z.int().min(1),
  supplier_id: z.int().min(1),
  order_id: z.int().min(1),
  agent_id: z.int().min(1),
  report: z.string().max(40).describe('رقم الكشف'),
  by: z.enum(['day', 'product', 'category', 'employee', 'branch', 'payment']),
  unpaid_only: z.boolean(),
}
type Name = keyof typeof PARAMETERS
export type Arguments = { [name in Name]?: z.infer<(typeof PARAMETERS)[name]> }

/** A question about the company's data that a language model may ask. It changes nothing. */
export interface Tool {
  name: string
  description: string
  needs: Permission
  /** Names with "!" have to be given. */
  takes: readonly (Name | `${Name}!`)[]
  run: (call: Call, given: Arguments) => unknown
}

/** The checks for a tool's arguments; models are told of them as a JSON schema. */
export function argumentsOf({ takes }: Tool) {
  const fields = takes.map((name) => {
    const schema: z.ZodType = PARAMETERS[name.replace('!', '') as Name]
    return [name.replace('!', ''), name.endsWith('!') ? schema : schema.optional()]
  })
  return z.object(Object.fromEntries(fields)) as unknown as z.ZodType<Arguments>
}

export function parametersOf(tool: Tool) {
  const { $schema, additionalProperties, ...schema } = z.toJSONSchema(argumentsOf(tool), {
    // The pattern of a date is longer than all the rest, and a small model's memory is short.
    override: ({ jsonSchema }) => {
      delete jsonSchema.pattern
    },
  })
  return schema
}

export const PERIOD = ['period', 'date_from', 'date_to'] as const

export function periodOf(call: Call, { period = 'this_month', date_from = '', date_to = '' }: Arguments): Scope {
  const range = rangeOf(period, businessDate(call.company.now()), { from: date_from, to: date_to })
  return { ...range, branchId: call.branchId, employeeId: null }
}

/** The first of the found ones, and how many they are. */
export const list = <Row>(found: readonly Row[], { limit = 10 }: Arguments) => ({
  count: found.length,
  rows: found.slice(0, limit),
})
