import type {
  StockLedger,
  StockRow,
  StockTransferDetail,
  StockWriteoff,
  TransferPhase,
} from '../../api/kestav/stockOperations'

export type StockDocumentKind = 'transfers' | 'writeoffs'

/** A stock document that somebody asks to see. */
export type StockDocumentTarget = { kind: StockLedger; document: StockDocumentKind; id: number }

/** What the stock operation form is opened for. */
export type StockOperationMode =
  | { kind: 'transfer' | 'warehouse' }
  | { kind: 'writeoff' | 'rule'; row: StockRow }
  | { kind: 'phase'; phase: TransferPhase; document: StockTransferDetail }
  | { kind: 'reverse'; document: StockWriteoff }
