import { useEffect, useState } from 'react'
import type { StockLedger } from '../../../api/kestav/stockOperations'
import { SessionStore, workplaceOf } from '../../../state/session'
import { useStable } from '../../../ui/useStable'
import type { TransferLine } from './transferLines'

type TransferEntries = { from: string; to: string; lines: readonly TransferLine[]; reason: string }

let left: (TransferEntries & { owner: string }) | null = null

/** What the session's end has interrupted: the next transfer of the same user in the same branch goes on with it. */
export function useLeftTransfer(ledger: StockLedger) {
  const [owner] = useState(() => `${workplaceOf(SessionStore.getState().session)} ${ledger}`)
  const [found] = useState(() => (left?.owner === owner ? left : null))
  useEffect(() => {
    left = null
  }, [])
  return { found, owner }
}

/** `entries` is null where nothing would be lost. */
export function useLeaveTransfer(owner: string, entries: TransferEntries | null) {
  const leave = useStable(() => {
    if (entries && !SessionStore.getState().session) left = { ...entries, owner }
  })
  useEffect(() => leave, [leave])
}
