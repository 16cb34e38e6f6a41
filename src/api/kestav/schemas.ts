import { z } from 'zod'

/*
 * What several groups of server replies share. Replies are read leniently: fields that a record does not list are
 * dropped. The field readings differ in what they do with null and with a missing key; they are not interchangeable.
 */

/** `{ok: true, …fields}` */
export const okEnvelope = <Fields extends z.core.$ZodLooseShape>(fields: Fields) =>
  z.object({ ok: z.literal(true), ...fields })

/** `{success: true, …fields}` */
export const successEnvelope = <Fields extends z.core.$ZodLooseShape>(fields: Fields) =>
  z.object({ success: z.literal(true), ...fields })

/** `{ok: true, rows: […]}` */
export const okRows = <Row extends z.ZodType>(row: Row) => okEnvelope({ rows: z.array(row) })
/** `{success: true, rows: […]}` */
export const successRows = <Row extends z.ZodType>(row: Row) => successEnvelope({ rows: z.array(row) })

/** `{success: true, data: record}` */
export const successDataEnvelope = <Data extends z.ZodType>(data: Data) => z.object({ success: z.literal(true), data })

/** `{success: true, data: record}`, read as the record. */
export const unwrapSuccessData = <Data extends z.ZodType>(data: Data) =>
  successDataEnvelope(data).transform((reply) => (reply as { data: z.output<Data> }).data)

/** A reply that only says yes; whatever else it holds passes through. */
export const acknowledgement = z.looseObject({ success: z.literal(true) })

/** Must be there. */
export const nullableNumber = z.number().nullable()

const textOrNothing = z
  .string()
  .nullish()
  .transform((text) => text ?? '')

/** The server writes "—" where it has nothing to show. */
export const dashText = textOrNothing.transform((text) => (text === '—' ? '' : text))
/** Missing or null: empty. */
export const optionalText = textOrNothing
/** Missing or null: 0. */
export const optionalNumber = z
  .number()
  .nullish()
  .transform((value) => value ?? 0)
/** Missing: false. Null fails the reply. */
export const optionalFlag = z.boolean().default(false)
/** Missing: empty. Null fails the reply. */
export const optionalList = <Entry extends z.ZodType>(entry: Entry) => z.array(entry).default([])

/** Missing or null: the given value. */
export const nullishDefault = <Value extends z.ZodType>(schema: Value, value: z.output<Value>) =>
  schema.nullish().transform((given) => (given ?? value) as z.output<Value>)

/** Whole dinars. Beyond what a number holds exactly they come, and stay, as text. */
export const exactAmount = z.union([z.int(), z.string().regex(/^\d{1,20}$/)])
export const signedExactAmount = z.union([
  z.int(),
  z
    .string()
    .max(20)
    .regex(/^-?\d+$/),
])
export type ExactAmount = z.infer<typeof exactAmount>

const wholeFrom = (least: number) => z.int().min(least)
/** A record's id, or a place in a count that starts at 1. */
export const positiveInt = wholeFrom(1)
/** A quantity or count. */
export const countInt = wholeFrom(0)

/** The fields of a page of `items`; some replies lack `page_size`, so pick what the reply has. */
export const itemsPage = <Item extends z.ZodType>(item: Item) =>
  z.object({ items: z.array(item), total: countInt, page: positiveInt, page_size: positiveInt })

/** A page of `rows`; add the envelope and the reply's own fields with `.extend`. */
export const rowsPage = <Row extends z.ZodType>(row: Row) =>
  z.object({ rows: z.array(row), page: z.int(), page_size: z.int(), total: z.int(), total_pages: z.int() })

/** Members that nobody has fixed. */
export const freeRecord = z.record(z.string(), z.unknown())

export const namedRecord = z.object({ id: z.int(), name: z.string() })

/** A file inside a JSON reply; its content is base64. */
export const fileContent = z.object({ filename: z.string(), mime: z.string(), content: z.string() })

/** A table that the server wrote as CSV text. */
export const csvExport = z.object({ content: z.string(), filename: z.string() })

/** The state of a record when it was read; sent back so that the server notices a change in between. */
export const revision = z.string().regex(/^[0-9a-f]{64}$/)
