import type { StockRow } from '../../../api/kestav/stockOperations'
import { formatNumber } from '../../../format'

/** The option that an operation is about, as the user last read it. */
export const StockItemCard = ({ item }: { item: StockRow }) => (
  <div className="k-box">
    <b className="font-semibold">{item.name}</b>
    <p className="k-soft">
      {item.variant_name || <bdi dir="ltr">{item.sku}</bdi>} · {item.location_name}
    </p>
    <p className="num">
      الموجود {formatNumber(item.quantity)} · المتاح {formatNumber(item.available)}
    </p>
  </div>
)
