import { HardDriveDownload } from 'lucide-react'
import { CartStore } from '../../../state/cart'
import { ConnectionStore } from '../../../state/connection'
import { OfflineStatusStore } from '../../../state/offlineStatus'
import { BusyButton } from '../../../ui/BusyButton'
import { TableCheckbox } from '../../../ui/TableCheckbox'

type DeviceQuotaBarProps = {
  reserved: boolean
  onReserved: (reserved: boolean) => void
  isReserving: boolean
  isSelling: boolean
  onReserve: () => void
}

/** Selling out of the stock that is set aside for this device: by choice, or because the server is away. */
export function DeviceQuotaBar({ reserved, onReserved, isReserving, isSelling, onReserve }: DeviceQuotaBarProps) {
  const online = ConnectionStore((s) => s.status === 'online')
  const lines = CartStore((s) => s.lines)
  const stock = OfflineStatusStore((s) => s.status.stock)
  const sellsHere = reserved || !online
  const availableHere = (productId: number, color: string) =>
    (stock?.rows ?? []).reduce(
      (sum, row) => (row.productId === productId && row.color === color ? sum + row.available : sum),
      0,
    )
  return (
    <div className="k-quota">
      <div className="k-toolbar">
        {/* biome-ignore lint/a11y/noLabelWithoutControl: the tick box is a button */}
        <label className="k-toolbar font-medium">
          <TableCheckbox
            label="البيع من حصة هذا الجهاز"
            checked={sellsHere}
            disabled={!online || isSelling || isReserving}
            onChange={onReserved}
          />
          البيع من حصة هذا الجهاز
        </label>
        <span className="k-faint k-cut k-grow text-xs">
          {sellsHere
            ? 'الفاتورة والدفع ينحفظن محلياً ثم يتزامنن تلقائياً.'
            : 'احجز كميات السلة أونلاين حتى تكون متاحة للبيع بدون نت.'}
        </span>
        <BusyButton
          className="k-btn sm"
          busy={isReserving}
          busyLabel="جارٍ الحجز…"
          disabled={!online || lines.length === 0 || isSelling}
          onClick={onReserve}
        >
          <HardDriveDownload className="i" />
          حجز كميات السلة للجهاز
        </BusyButton>
      </div>
      {sellsHere && lines.length > 0 && (
        <p className="max-h-10 overflow-auto text-xs text-ink-soft">
          {lines
            .map(({ productId, name, color }) => {
              const goods = color ? `${name} · ${color}` : name
              return `${goods}: متاح ${availableHere(productId, color)}`
            })
            .join(' — ')}
        </p>
      )}
    </div>
  )
}
