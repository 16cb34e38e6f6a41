import { z } from 'zod'

const text = z.string().optional().catch(undefined)
const amount = z.number().optional().catch(undefined)

/** What the server notes on a manifest: free fields, of which these are shown. */
const manifestMeta = z.object({
  reference: text,
  /** YYYY-MM-DD */
  date: text,
  received_amount: amount,
  approved_by: text,
  approved_at: text,
  ledger: z.object({ receipt_number: text, outstanding: amount }).optional().catch(undefined),
})

export const readMeta = (meta: unknown) => manifestMeta.catch({}).parse(meta)
