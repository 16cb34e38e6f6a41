import { useState } from 'react'
import { stockOperations } from '../../../api/kestav/stockOperations'
import type { StorageCommandResult } from '../../../api/kestav/storageRecords'
import { useWrite } from '../../../ui/useWrite'
import { STOCK_FAMILIES } from './queries'

type StorageRequest = { key: string; send: () => Promise<StorageCommandResult> }

type StorageRequestOptions = {
  success: string
  onSaved: (result: StorageCommandResult) => void
  /** Reads again what the request is for: it may have been refused because somebody else was faster. */
  reread?: () => Promise<void>
}

/**
 * A form's request is fixed with its first attempt. Only when the host says that it keeps nothing of it may the form be
 * changed, and then it is another request with a number of its own.
 */
export function useStorageRequest({ success, onSaved, reread }: StorageRequestOptions) {
  const [frozen, setFrozen] = useState<StorageRequest | null>(null)
  /** The host could not say what it keeps. */
  const [isUnread, setUnread] = useState(false)
  const write = useWrite({
    async send(build: (key: string) => StorageRequest['send']) {
      const key = crypto.randomUUID()
      const request = frozen ?? { key, send: build(key) }
      setFrozen(request)
      setUnread(false)
      try {
        return await request.send()
      } catch (error) {
        const saved = await stockOperations.pending().catch(() => null)
        if (saved?.available && saved.items.every(({ key }) => key !== request.key)) {
          // What can't be read now stays as it is shown; another refusal reads it again.
          await reread?.().catch(() => undefined)
          setFrozen(null)
        }
        setUnread(saved === null)
        throw error
      }
    },
    success: () => success,
    report: (_, result) => onSaved(result),
    refreshes: STOCK_FAMILIES,
    failureInForm: true,
  })
  return { write, isFrozen: frozen !== null, isUnread }
}
