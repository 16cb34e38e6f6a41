import { FailureNote } from '../../../ui/writes/FailureNote'
import type { useProductScan } from './useProductScan'

type UnreadScansProps = { scans: ReturnType<typeof useProductScan>; className?: string }

/** Names the scanned products that are missing because the server had no answer. */
export const UnreadScans = ({ scans: { unread, forgetUnread }, className }: UnreadScansProps) => (
  <FailureNote
    error={unread.at(-1)?.error}
    missing={`منتجات ممسوحة لم تُضف بعد: ${unread.map(({ code }) => code).join('، ')}`}
    className={className}
  >
    <button type="button" className="k-btn sm" onClick={forgetUnread}>
      متابعة بدونها
    </button>
  </FailureNote>
)
