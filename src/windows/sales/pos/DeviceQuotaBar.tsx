import { HardDriveDownload, TriangleAlert } from 'lucide-react'
import { Fragment } from 'react'
import { type CartLine, CartStore } from '../../../state/cart'
import { ConnectionStore } from '../../../state/connection'
import { OfflineStatusStore } from '../../../state/offlineStatus'
import { BusyButton } from '../../../ui/BusyButton'
import { joinClasses } from '../../../ui/classes'
import { TableCheckbox } from '../../../ui/lists/TableCheckbox'
import { wantedOf } from './cartEntry'

type DeviceQuotaBarProps = {
  className?: string
  reserved: boolean
  onReserved: (reserved: boolean) => void
  isReserving: boolean
  isSelling: boolean
  onReserve: () => void
}

/** Selling out of the stock that is set aside for this device: by choice, or because the server is away. */
export function DeviceQuotaBar(props: DeviceQuotaBarProps) {
  const { className, reserved, onReserved, isReserving, isSelling, onReserve } = props
  const online = ConnectionStore((s) => s.status === 'online')
  const lines = CartStore((s) => s.lines)
  const stock = OfflineStatusStore((s) => s.status.stock)
  const isCopied = OfflineStatusStore((s) => Boolean(s.status.snapshot?.capturedAt))
  const holdsQuota = stock?.rows.some(({ available }) => available > 0) ?? false
  const sellsHere = reserved || !online
  return (
    <div className={joinClasses('k-quota', className)}>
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
        {/* Room for both lines at any time, so that the second moves nothing. */}
        <div className="flex h-9 min-w-0 flex-1 flex-col justify-center text-2xs">
          {holdsQuota && !isCopied ? (
            <p className="k-bad k-cut">البيع بدون نت غير جاهز بعد: لم يكتمل تنزيل الزبائن والمنتجات.</p>
          ) : (
            <p className="k-faint k-cut">
              {sellsHere
                ? 'الفاتورة والدفع ينحفظن محلياً ثم يتزامنن تلقائياً.'
                : 'احجز كميات السلة أونلاين حتى تكون متاحة للبيع بدون نت.'}
            </p>
          )}
          {sellsHere && lines.length > 0 && <Availability lines={lines} rows={stock?.rows ?? []} />}
        </div>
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
    </div>
  )
}

type Quota = { productId: number; color: string; available: number }

/** How many of the cart's goods this device may sell; what is short stands first. */
function Availability({ lines, rows }: { lines: readonly CartLine[]; rows: readonly Quota[] }) {
  const goods = lines.map(({ key, productId, name, color }) => {
    const available = rows.reduce(
      (sum, row) => (row.productId === productId && row.color === color ? sum + row.available : sum),
      0,
    )
    const isShort = available < wantedOf([...lines], productId, color)
    return { key, isShort, text: `${color ? `${name} · ${color}` : name}: متاح ${available}` }
  })
  const ordered = goods.toSorted((one, other) => Number(other.isShort) - Number(one.isShort))
  return (
    <p className="k-cut text-ink-soft" title={ordered.map(({ text }) => text).join(' — ')}>
      {ordered.map(({ key, isShort, text }, index) => (
        <Fragment key={key}>
          {index > 0 && ' — '}
          {isShort ? (
            <b className="k-bad font-semibold">
              <TriangleAlert className="i s me-0.5 inline size-3 align-[-2px]" aria-label="لا تكفي" />
              {text}
            </b>
          ) : (
            <span>{text}</span>
          )}
        </Fragment>
      ))}
    </p>
  )
}
