import type { Manifest } from '../../api/kestav/shipping'
import { formatNumber } from '../../format'
import { SettlementBadge } from '../../ui/SettlementBadge'
import { MANIFEST_KIND_LABELS } from './shippingWords'

type CompactManifestListProps = { rows: readonly Manifest[]; onOpen: (id: number) => void }

export const CompactManifestList = ({ rows, onOpen }: CompactManifestListProps) =>
  rows.length === 0 ? (
    <p className="k-soft py-3">لا توجد كشوف</p>
  ) : (
    rows.map(({ id, number, kind, orders_count, created_at, executed, settlement_state }) => (
      <button key={id} type="button" className="shipping-line" onClick={() => onOpen(id)}>
        <span className="k-grow">
          <b>
            <span className="k-ltr">{number}</span>
          </b>
          <small>
            {MANIFEST_KIND_LABELS[kind]} · {formatNumber(orders_count)} طلب ·{' '}
            <span className="k-ltr">{created_at.slice(0, 10)}</span>
          </small>
        </span>
        <SettlementBadge executed={executed} partial={settlement_state === 'partial'} />
      </button>
    ))
  )
