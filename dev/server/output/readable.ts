import type { Company } from '../company/company'
import { momentText } from '../company/time'

/** What a cell of a paper holds. A moment stands in it as the server keeps it. */
export type Value = string | number

const MOMENT = /^\d{4}-\d\d-\d\dT\d\d:\d\d:\d\dZ$/

/** The value as it is read: moments by the company's clock. */
export const readable = <Cell extends Value>({ settings }: Pick<Company, 'settings'>, value: Cell) =>
  typeof value === 'string' && MOMENT.test(value) ? momentText(value, settings.timeFormat) : value
