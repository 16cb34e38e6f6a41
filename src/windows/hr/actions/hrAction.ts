import { baghdadToday } from '../../../../shared/baghdadTime'
import type { SelectOption } from '../../../ui/fields/SelectField'
import { fromBaghdadDateTimeInput } from '../hrTime'

export type HrFieldValue = string | boolean | readonly number[]

/** One thing that the user fills in. */
export type HrActionField = {
  /** Its key in the command's payload. */
  name: string
  label: string
  /** One line of text unless given. */
  type?: 'number' | 'date' | 'month' | 'time' | 'datetime-local' | 'checkbox' | 'textarea' | 'file' | 'weekdays'
  initial?: HrFieldValue
  /** Makes the field a choice, whatever its type. */
  options?: readonly SelectOption[]
  required?: boolean
  /** The value travels as a number. */
  numeric?: boolean
  /** The most letters that the server takes. */
  maxLength?: number
  /** An amount of dinars: read back to the user while he types. */
  money?: boolean
}

/** One change of the staff's data, as the form shows it and sends it. */
export type HrActionDescriptor = {
  title: string
  /** Whom or what it is about. */
  subject?: string
  action: string
  /** What the user doesn't fill in. */
  payload?: Record<string, unknown>
  /** None: the form only asks. */
  fields: readonly HrActionField[]
  /** The member of the payload that takes up what the user fills in. */
  payloadNamespace?: string
  /** Approves, pays, or changes money or rights. */
  financial?: boolean
  onlineOnly?: boolean
  notice?: string
}
export type OpenHrAction = (action: HrActionDescriptor) => void

export type HrAttachment = { filename: string; mime: string; content: string }

const isVersion = (name: string) => name.endsWith('version')

/** What a change is about, whatever has become of it since: the same for each form of that change. */
export const recordOf = ({ action, payload }: HrActionDescriptor): string =>
  `${action}/${JSON.stringify(payload, (name, value) => (isVersion(name) ? undefined : value))}`

/** A change as its user knows it: pressed again, it is the same one, though its moment and versions are newer. */
export const filledIn = ({ action, payload }: { action: string; payload: Record<string, unknown> }): string =>
  JSON.stringify([action, payload], (name, value) => {
    if (name === 'occurred_at') return baghdadToday(Date.parse(value))
    return isVersion(name) || name === 'source' ? undefined : value
  })

export type HrFieldValues = Readonly<Record<string, HrFieldValue>>

export const initialValues = (fields: readonly HrActionField[]): HrFieldValues =>
  Object.fromEntries(fields.map((field) => [field.name, initialValue(field)]))

function initialValue({ type, initial, options, required }: HrActionField): HrFieldValue {
  // What is not offered any more shows as an empty field: it must not be sent unseen.
  if (required && options && !options.some(({ value }) => value === initial)) return ''
  return initial ?? (type === 'weekdays' ? [] : '')
}

/** What keeps the form from being sent, by field. */
export const missingFields = (fields: readonly HrActionField[], values: HrFieldValues): HrActionField[] =>
  fields.filter(({ name, type, required }) => required && type !== 'file' && !values[name]?.toString())

function sentValue({ type, numeric }: HrActionField, value: HrFieldValue): unknown {
  if (type === 'weekdays') return value
  if (type === 'checkbox') return value === true
  if (type === 'number' || numeric) return Number(value)
  return type === 'datetime-local' ? fromBaghdadDateTimeInput(String(value)) : value
}

type Sending = {
  attachment: HrAttachment | null
  online: boolean
  /** The moment of saving: an event counts from then, not from when the form was opened. */
  now: Date
}

export function hrActionPayload(
  { action, payload = {}, fields, payloadNamespace }: HrActionDescriptor,
  values: HrFieldValues,
  { attachment, online, now }: Sending,
): Record<string, unknown> {
  const filled: Record<string, unknown> =
    action === 'attendance.record' ? { occurred_at: now.toISOString(), ...(!online && { source: 'offline' }) } : {}
  for (const field of fields) {
    if (field.type === 'file') Object.assign(filled, attachment)
    else filled[field.name] = sentValue(field, values[field.name] ?? '')
  }
  return payloadNamespace ? { ...payload, [payloadNamespace]: filled } : { ...payload, ...filled }
}
