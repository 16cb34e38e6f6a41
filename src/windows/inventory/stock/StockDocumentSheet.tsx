import { useMutation } from '@tanstack/react-query'
import { Printer } from 'lucide-react'
import type { ReactNode } from 'react'
import {
  type StockTransferDetail,
  type StockWriteoff,
  stockOperations,
  TRANSFER_PHASES,
} from '../../../api/kestav/stockOperations'
import { formatNumber } from '../../../format'
import { KEEP_CLEAR } from '../../../marks'
import { toast } from '../../../state/toasts'
import { BusyButton } from '../../../ui/BusyButton'
import { DetailRow } from '../../../ui/DetailRow'
import { DetailsDrawer } from '../../../ui/dialogs/DetailsDrawer'
import { Money } from '../../../ui/Money'
import { Sentence } from '../../../ui/Sentence'
import { StatusPill } from '../../../ui/StatusPill'
import { FailureNote } from '../../../ui/writes/FailureNote'
import { failureMessage } from '../../../ui/writes/failures'
import type { StockDocumentTarget, StockOperationMode } from '../targets'
import { useStockRights, useTransfer, useWriteoff } from './queries'
import { optionText, STOCK_DOCUMENT_STATES, TRANSFER_PHASE_TEXTS } from './stockWords'

type StockDocumentSheetProps = {
  scope: string
  active: boolean
  /** None closes the sheet. */
  target: StockDocumentTarget | null
  showCost: boolean
  /** Of the server's ledger. */
  canWriteOff: boolean
  onClose: () => void
  onOperation: (mode: StockOperationMode) => void
}

/** A transfer or a write-off, and what may be done with it now. */
export function StockDocumentSheet(props: StockDocumentSheetProps) {
  const { scope, active, target, showCost, canWriteOff, onClose, onOperation } = props
  const transfer = useTransfer(scope, target, active)
  const writeoff = useWriteoff(scope, target, active)
  const read = target?.document === 'writeoffs' ? writeoff : transfer
  const print = useMutation({
    mutationFn: ({ kind, document, id }: StockDocumentTarget) => stockOperations.print(kind, document, id),
    onError: (error) => toast.error(failureMessage(error)),
  })
  // A step is sent for the state that is shown: while that is being read again, it may be an old one.
  const settled = !read.isFetching
  return (
    <DetailsDrawer
      open={target !== null}
      title={target?.document === 'writeoffs' ? 'تفاصيل سند التلف' : 'تفاصيل تحويل المخزون'}
      onClose={onClose}
      footer={
        <BusyButton
          className="k-btn"
          busy={print.isPending}
          busyLabel="جارٍ فتح الطباعة…"
          disabled={!read.data}
          onClick={() => target && print.mutate(target)}
        >
          <Printer className="i" />
          طباعة السند
        </BusyButton>
      }
    >
      <FailureNote error={read.error} />
      {read.isLoading && <p className="k-faint">تحميل السند…</p>}
      {target?.document === 'transfers' && transfer.data && (
        <TransferContent {...{ transfer: transfer.data, showCost, settled, onOperation }} />
      )}
      {target?.document === 'writeoffs' && writeoff.data && (
        <WriteoffContent {...{ writeoff: writeoff.data, showCost, canWriteOff, settled, onOperation }} />
      )}
    </DetailsDrawer>
  )
}

type Content = { showCost: boolean; settled: boolean; onOperation: StockDocumentSheetProps['onOperation'] }

type HeadProps = { number: string; status: keyof typeof STOCK_DOCUMENT_STATES; children: ReactNode }
const Head = ({ number, status, children }: HeadProps) => (
  <div className="flex items-center justify-between gap-3 pb-2">
    <div>
      <b className="text-md font-semibold">
        <bdi dir="ltr">{number}</bdi>
      </b>
      <p className="k-soft">{children}</p>
    </div>
    <StatusPill {...STOCK_DOCUMENT_STATES[status]} />
  </div>
)

function TransferContent({ transfer, showCost, settled, onOperation }: Content & { transfer: StockTransferDetail }) {
  const { ledger_kind, id, status, lines, note } = transfer
  const isAllowed = useStockRights()
  const phases = TRANSFER_PHASES.filter(
    (phase) => transfer[`can_${phase}`] && isAllowed(`/${ledger_kind}/transfers/${id}/${phase}`),
  )
  return (
    <>
      <Head number={transfer.number} status={status}>
        {transfer.from_name} ← {transfer.to_name}
      </Head>
      <ul className="grid gap-1.5" aria-label="أصناف التحويل">
        {lines.map((line) => (
          <li key={line.id} className="k-box num">
            <b className="font-medium">{line.name}</b>
            <p className="k-soft text-xs">{optionText(line.variant_name)}</p>
            <p>
              المرسل {formatNumber(line.quantity)} · المستلم {formatNumber(line.received)}
              {!!line.residual && status !== 'received' && (
                <span className="k-warn"> · بالطريق {formatNumber(line.residual)}</span>
              )}
            </p>
            {showCost && (
              <p>
                الكلفة الموثقة <Money amount={line.cost} exact />
              </p>
            )}
          </li>
        ))}
      </ul>
      {note && (
        <p className="mt-3 whitespace-pre-line">
          <Sentence text={note} />
        </p>
      )}
      {phases.length > 0 && (
        <div className="mt-4 grid grid-cols-2 gap-2" {...KEEP_CLEAR}>
          {phases.map((phase, index) => (
            <button
              key={phase}
              type="button"
              className={`k-btn ${phase === 'reject' || phase === 'cancel' ? '' : index === 0 ? 'primary' : ''}`}
              disabled={!settled}
              onClick={() => onOperation({ kind: 'phase', phase, document: transfer })}
            >
              {TRANSFER_PHASE_TEXTS[phase].button}
            </button>
          ))}
        </div>
      )}
    </>
  )
}

type WriteoffContentProps = Content & { writeoff: StockWriteoff; canWriteOff: boolean }

function WriteoffContent({ writeoff, showCost, canWriteOff, settled, onOperation }: WriteoffContentProps) {
  const { id, number, status, quantity, before_quantity, after_quantity } = writeoff
  const isAllowed = useStockRights()
  return (
    <>
      <Head number={number} status={status}>
        {writeoff.location_name}
      </Head>
      <DetailRow label="الصنف" value={writeoff.product_name} />
      {writeoff.variant_name && <DetailRow label="الخيار" value={writeoff.variant_name} />}
      <DetailRow
        label="الكمية"
        value={`${formatNumber(quantity)} · قبل ${formatNumber(before_quantity)} · بعد ${formatNumber(after_quantity)}`}
      />
      {showCost && <DetailRow label="كلفة القطع" value={<Money amount={writeoff.cost} exact />} />}
      <p className="mt-3 whitespace-pre-line">
        <Sentence text={writeoff.reason} />
      </p>
      <p className="k-faint text-xs">
        <bdi dir="ltr">{writeoff.business_date}</bdi> · قيد خسارة مخزون بدون حركة نقدية
      </p>
      {canWriteOff && status === 'posted' && isAllowed(`/writeoffs/${id}/reverse`) && (
        <button
          type="button"
          className="k-btn mt-4"
          disabled={!settled}
          onClick={() => onOperation({ kind: 'reverse', document: writeoff })}
        >
          عكس السند
        </button>
      )}
    </>
  )
}
