import { z } from 'zod'
import { type KestavResponse, uuidSchema } from '../../shared/ipc'
import { desktopBridge } from './bridge'
import { KestavApiError } from './errors'
import { positiveInt, successDataEnvelope } from './kestav/schemas'
import { type StorageCommandResult, storageCommandReply } from './kestav/storageRecords'
import { parseApiResponse, type RequestBody, toKestavRequest } from './request'

const STOCK = '/api/v1/desktop/stock-operations'
const STORAGE = `${STOCK}/storage`

const stockCommandReply = successDataEnvelope(
  z.object({
    id: positiveInt,
    /** The document that was made or changed. */
    type: z.string(),
    ledger_kind: z.enum(['branch', 'warehouse']),
    status: z.string(),
  }),
).extend({ operation_id: uuidSchema })
export type StockCommandResult = z.infer<typeof stockCommandReply>['data']

type StockCommandBody = { operation_id: string; [member: string]: RequestBody | undefined }

/** A change of the places inside a branch, or a transfer between them; the path continues the storage base. */
export async function stockStorageCommand(subPath: string, body: StockCommandBody): Promise<StorageCommandResult> {
  const path = `${STORAGE}${subPath}`
  return confirmStorageCommand(body.operation_id, path, await sendStockCommand(path, body))
}

/** A transfer, write-off, reorder rule or new warehouse; the path continues the stock operations' base. */
export async function stockOperationCommand(subPath: string, body: StockCommandBody): Promise<StockCommandResult> {
  const path = `${STOCK}${subPath}`
  return confirmStockCommand(body.operation_id, path, await sendStockCommand(path, body))
}

function sendStockCommand(path: string, body: StockCommandBody): Promise<KestavResponse> {
  const { stockRecovery, kestav } = desktopBridge()
  if (!stockRecovery) {
    throw new KestavApiError('refused', { message: 'أعد تشغيل KESTAV المحدث لتفعيل حفظ المخزون الآمن' })
  }
  return kestav.request(toKestavRequest({ method: 'POST', path, body, timeoutMs: 30_000 }))
}

/** Re-sends a stock command that the host kept, unchanged and under its own key. */
export async function resendStockCommand(key: string): Promise<StorageCommandResult | StockCommandResult> {
  const recovery = desktopBridge().stockRecovery
  if (!recovery) throw new KestavApiError('refused', { message: 'التحديث يحتاج إعادة تشغيل البرنامج' })
  const { request, response } = await recovery.retry(key)
  const confirm = request.path.startsWith(`${STORAGE}/`) ? confirmStorageCommand : confirmStockCommand
  return confirm(key, request.path, response)
}

async function confirmStorageCommand(key: string, path: string, reply: KestavResponse): Promise<StorageCommandResult> {
  const result = parseApiResponse(reply, storageCommandReply)
  const expected = path.startsWith(`${STORAGE}/locations`) ? 'storage_location' : 'storage_transfer'
  if (result.type !== expected) throw new KestavApiError('invalid_response')
  const acknowledged = await acknowledgeStockCommand(key, path, reply)
  if (!acknowledged) {
    throw new KestavApiError('invalid_response', {
      message: 'تعذر تثبيت تأكيد العملية؛ راجع طلبات المخزون المحفوظة',
    })
  }
  return result
}

async function confirmStockCommand(key: string, path: string, reply: KestavResponse): Promise<StockCommandResult> {
  const { data } = parseApiResponse(reply, stockCommandReply)
  await acknowledgeStockCommand(key, path, reply)
  return data
}

async function acknowledgeStockCommand(key: string, path: string, reply: KestavResponse): Promise<boolean> {
  if (!reply.ok || !reply.customerCommandScope) return false
  await desktopBridge().stockRecovery?.acknowledge({ key, path, scope: reply.customerCommandScope })
  return true
}
