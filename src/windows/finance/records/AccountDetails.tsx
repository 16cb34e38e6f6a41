import { finance } from '../../../api/kestav/finance'
import { formatDateTime } from '../../../format'
import { DetailRow } from '../../../ui/DetailRow'
import { DetailsDrawer } from '../../../ui/dialogs/DetailsDrawer'
import { formatAmount } from '../../../ui/formatMoney'
import { useRead } from '../../../ui/lists/useRead'
import { Money } from '../../../ui/Money'
import { Sentence } from '../../../ui/Sentence'
import { DrawerRead } from '../DrawerRead'
import { recordQuery } from '../queries'
import type { RecordProps } from './recordProps'

/** What moved a cash box, bank account or wallet. */
export function AccountDetails({ id, active, onClose }: Pick<RecordProps, 'id' | 'active' | 'onClose'>) {
  const read = useRead({ ...recordQuery('account', id, finance.ledger), enabled: active })
  const account = read.data
  return (
    <DetailsDrawer open title={account?.name ?? 'تفاصيل العملية'} onClose={onClose}>
      {account ? (
        <>
          <DetailRow label="الرصيد الحالي" value={<Money exact amount={account.balance} />} />
          {account.movements.map(({ key, date, note, amount, balance_after }) => (
            <div key={key} className="k-detail">
              <span className="min-w-0 whitespace-normal!">
                <Sentence text={`${formatDateTime(date)} · ${note}`} />
              </span>
              <span>
                <span>
                  <span className={amount < 0 ? 'k-bad' : 'k-good'}>
                    <Money exact amount={amount} />
                  </span>
                  <small className="k-faint block whitespace-nowrap">
                    <Sentence text={`رصيد: ${formatAmount(balance_after)}`} />
                  </small>
                </span>
              </span>
            </div>
          ))}
        </>
      ) : (
        <DrawerRead read={read} loading="جارٍ تحميل التفاصيل…" />
      )}
    </DetailsDrawer>
  )
}
