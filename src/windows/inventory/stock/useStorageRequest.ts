import { useState } from 'react'
import { stockOperations } from '../../../api/kestav/stockOperations'
import type { StorageCommandResult } from '../../../api/kestav/storageRecords'
import { useCommand } from '../../../ui/writes/useCommand'
import { STOCK_FAMILIES } from './queries'
import { rereadFirst } from './useStockOperation'

type StorageRequest = (operation_id: string) => Promise<StorageCommandResult>

type StorageRequestOptions = {
  success: string
  onSaved: (result: StorageCommandResult) => void
  /** Reads again what the request is for: it may have been refused because somebody else was faster. */
  reread?: () => Promise<void>
}

/** Makes or changes a storage place, or a transfer between two of them. */
export function useStorageRequest({ success, onSaved, reread }: StorageRequestOptions) {
  /** The host could not say what it keeps. */
  const [isUnread, setUnread] = useState(false)
  const write = useCommand<StorageRequest, StorageCommandResult>('stock', {
    async send({ key, body: request }) {
      setUnread(false)
      return request(key).catch(rereadFirst(reread))
    },
    says: 'ثُبتت بيانات الطلب عند أول محاولة. أعد نفس الطلب لمراجعة نتيجته؛ إذا أغلقت النموذج يبقى الطلب المحفوظ في سجل المراجعة.',
    success: () => success,
    onSaved,
    onFailed: () => void stockOperations.pending().catch(() => setUnread(true)),
    refreshes: STOCK_FAMILIES,
  })
  return { write, isUnread }
}
