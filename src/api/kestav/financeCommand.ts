import type { z } from 'zod'
import { apiRequest, type RequestBody } from '../request'
import { unwrapSuccessData } from './schemas'

export type FinanceFields = { [member: string]: RequestBody | undefined }

/** Every change in finance is one command. Operation and key win over fields of the same name. */
export const sendFinanceCommand = <Data extends z.ZodType>(
  operation: string,
  fields: FinanceFields,
  key: string,
  data: Data,
) =>
  apiRequest(
    { method: 'POST', path: '/api/finance/commands', body: { ...fields, operation, idempotency_key: key } },
    unwrapSuccessData(data),
  )
