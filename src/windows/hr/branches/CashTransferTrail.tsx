import { X } from 'lucide-react'
import type { BranchCashTransfer } from '../../../api/kestav/branchCash'
import { formatDateTime } from '../../../format'
import { useTimeFormat } from '../../../state/timeFormat'
import { formatAmount } from '../../../ui/formatMoney'
import { IconButton } from '../../../ui/IconButton'
import { Sentence } from '../../../ui/Sentence'
import { wordLabel } from '../../../ui/wordLabel'
import { CashTransferEventLabels } from './branchWords'

type CashTransferTrailProps = { transfer: BranchCashTransfer; onClose: () => void }

/** Who did what with a transfer. */
export function CashTransferTrail({ transfer, onClose }: CashTransferTrailProps) {
  const { number, status_label, events, posted, amount } = transfer
  useTimeFormat()
  return (
    <section className="k-panel branch-side narrow" aria-label="مسار التحويل">
      <header>
        <div className="k-grow">
          <h2 className="k-ltr w-fit">{number}</h2>
          <span className="k-soft">{status_label}</span>
        </div>
        <IconButton label="إغلاق" size="small" onClick={onClose}>
          <X className="i s" />
        </IconButton>
      </header>
      <ol className="k-timeline">
        {events.map(({ action, name, at, reason }) => (
          <li key={`${action} ${at}`}>
            <b>{wordLabel(CashTransferEventLabels, action)}</b>
            <p className="k-faint text-xs">
              {name && `${name} · `}
              <bdi>{formatDateTime(at)}</bdi>
            </p>
            {reason && (
              <p className="k-soft">
                <Sentence text={reason} />
              </p>
            )}
          </li>
        ))}
      </ol>
      <p className="k-note mt-3" data-tone={posted ? 'success' : undefined}>
        {posted ? (
          <span>
            رُحِّل <bdi>{formatAmount(amount)}</bdi> بحركتين متوازنتين
          </span>
        ) : (
          'لم يُرحَّل أي مبلغ بعد.'
        )}
      </p>
    </section>
  )
}
