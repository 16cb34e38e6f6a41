import { Warehouse } from 'lucide-react'
import type { StockOperationsMeta } from '../../../api/kestav/stockOperations'

type StockLocationsProps = { meta: StockOperationsMeta; onChoose: (key: string) => void }

/** The places of a ledger; each leads to what it holds. */
export const StockLocations = ({ meta, onChoose }: StockLocationsProps) => (
  <>
    <p className="k-soft flex-none">
      {meta.kind === 'branch'
        ? 'هذه مواقع مخزون الفروع الموجودة. التحويل والجرد والسجل يستخدمون نفس الرصيد.'
        : 'كل مخزن مرتبط بفرعه؛ تُسجل حركاته في سجل مخازن الجملة.'}
    </p>
    <ul
      className="grid min-h-0 flex-1 auto-rows-max grid-cols-[repeat(auto-fill,minmax(220px,1fr))] gap-2.5 overflow-auto p-px"
      aria-label="مواقع المخزون"
    >
      {meta.locations.map(({ key, name, branch_name }) => (
        <li key={key}>
          <button type="button" className="k-item k-panel" onClick={() => onChoose(key)}>
            <Warehouse className="i" />
            <span className="k-grow">
              <b>{name}</b>
              <small>{branch_name}</small>
            </span>
          </button>
        </li>
      ))}
    </ul>
  </>
)
