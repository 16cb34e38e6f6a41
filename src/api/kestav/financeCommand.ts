import type { z } from 'zod'
import type { RequestBody } from '../request'
import { post } from './calls'
import { unwrapSuccessData } from './schemas'

export type FinanceFields = { [member: string]: RequestBody | undefined }

/** Every change in finance is one command. Operation and key win over fields of the same name. */
export const sendFinanceCommand = <Data extends z.ZodType>(
  operation: string,
  fields: FinanceFields,
  key: string,
  data: Data,
) => post('/api/finance/commands', unwrapSuccessData(data), { ...fields, operation, idempotency_key: key })
