import type { UseQueryResult } from '@tanstack/react-query'
import { useState } from 'react'
import type { RecoveryCommandList, SavedCommand } from '../../../../../shared/recovery'
import { customers } from '../../../../api/kestav/customers'
import { formatDateTime, formatNumber } from '../../../../format'
import { ConnectionStore } from '../../../../state/connection'
import { BusyButton } from '../../../../ui/BusyButton'
import { DetailRow } from '../../../../ui/DetailRow'
import { DetailsDrawer } from '../../../../ui/dialogs/DetailsDrawer'
import { intoView } from '../../../../ui/intoView'
import { Sentence } from '../../../../ui/Sentence'
import { StatusPill } from '../../../../ui/StatusPill'
import { failureMessage } from '../../../../ui/writes/failures'
import { useWrite } from '../../../../ui/writes/useWrite'
import { afterCommand } from '../queries'
import { describeSavedCommand } from './savedCommand'

type SavedRequestsDrawerProps = {
  /** Oldest first. */
  items: readonly SavedCommand[]
  read: UseQueryResult<RecoveryCommandList>
  onClose: () => void
  onConfirmed: (customerId: number) => void
}

/** Shows what was to be saved, and sends the chosen request again as it was. */
export function SavedRequestsDrawer({ items, read, onClose, onConfirmed }: SavedRequestsDrawerProps) {
  const online = ConnectionStore((s) => s.status === 'online')
  const [chosenKey, choose] = useState<string | null>(null)
  const chosen = items.find(({ key }) => key === chosenKey) ?? items[0]
  const resend = useWrite({
    send: customers.recoverCommand,
    success: () => 'تم تأكيد طلب الحفظ الأصلي وتحديث ملف العميل',
    report: (_, customerId) => onConfirmed(customerId),
    refreshes: afterCommand('finance', 'reports', 'orders', 'pos'),
    failureInForm: true,
    offline: 'يلزم الاتصال لاسترجاع نتيجة الحفظ.',
  })
  function select(key: string) {
    // What the last one was refused for says nothing about this one.
    resend.reset()
    choose(key)
  }
  const problem = read.data?.error ?? (read.error && failureMessage(read.error))
  const { label = '—', customerId = null } = chosen ? describeSavedCommand(chosen.request) : {}
  return (
    <DetailsDrawer
      open
      layer={45}
      title="طلبات الحفظ المحفوظة"
      subtitle="طلباتك على هذا الجهاز ضمن الشركة والفرع الحاليين"
      onClose={() => !resend.isPending && onClose()}
      footer={
        <div className="grid w-full gap-2">
          <p className="text-xs">
            <Sentence text={`الطلب المختار: ${label}${customerId ? ` · العميل #${customerId}` : ''}`} />
          </p>
          <div className="flex gap-2">
            <BusyButton
              className="k-btn primary"
              busy={resend.isPending}
              busyLabel="جارٍ تأكيد الطلب…"
              disabled={!online || !chosen}
              onClick={() => chosen && resend.mutate(chosen.key)}
            >
              تأكيد نفس الطلب
            </BusyButton>
            <button type="button" className="k-btn" disabled={resend.isPending} onClick={() => void read.refetch()}>
              تحديث الطلبات
            </button>
          </div>
        </div>
      }
    >
      <div className="grid gap-3">
        <p className="k-soft text-xs">
          راجع البيانات ثم اضغط «تأكيد نفس الطلب» لاسترجاع نتيجته برقم العملية الأصلي ومنع التكرار. لا تضف طلباً بديلاً
          قبل التأكيد.
        </p>
        {!online && (
          <p className="k-note" data-tone="warning" role="status">
            يلزم الاتصال لاسترجاع نتيجة الحفظ.
          </p>
        )}
        {problem && (
          <p className="k-note" data-tone="danger" role="alert">
            {problem}
          </p>
        )}
        {resend.error && (
          <p ref={intoView} className="k-note" data-tone="danger" role="alert">
            {failureMessage(resend.error)} يبقى الطلب محفوظاً للمراجعة وإعادة المحاولة.
          </p>
        )}
        {items.map((item) => (
          <SavedRequest
            key={item.key}
            command={item}
            isChosen={item === chosen}
            onChoose={items.length > 1 ? () => select(item.key) : undefined}
            disabled={resend.isPending}
          />
        ))}
      </div>
    </DetailsDrawer>
  )
}

type SavedRequestProps = {
  command: SavedCommand
  isChosen: boolean
  /** Absent when there is no other one. */
  onChoose?: () => void
  disabled: boolean
}

function SavedRequest({ command, isChosen, onChoose, disabled }: SavedRequestProps) {
  const { label, subject, data, facts, instalments } = describeSavedCommand(command.request)
  return (
    <article className="k-box aria-[current=true]:outline-2 aria-[current=true]:outline-violet" aria-current={isChosen}>
      <header className="flex items-center justify-between gap-2">
        <h3 className="font-semibold">{label}</h3>
        {command.state === 'confirmed' ? (
          <StatusPill label="وصل رد الخادم" tone="success" />
        ) : (
          <StatusPill label="النتيجة غير مؤكدة" tone="warning" />
        )}
      </header>
      <p>
        <Sentence text={subject} />
      </p>
      {data.map((entry) => (
        <DetailRow key={entry.label} label={`${entry.label}:`} value={<bdi>{entry.value}</bdi>} />
      ))}
      {facts.map((fact) => (
        <p key={fact} className="k-soft">
          <Sentence text={fact} />
        </p>
      ))}
      {instalments.length > 0 && (
        <div className="my-2 max-h-52 overflow-auto">
          <table className="k-table compact">
            <thead>
              <tr>
                <th>القسط</th>
                <th>الموعد المطلوب</th>
                <th>المبلغ</th>
              </tr>
            </thead>
            <tbody>
              {instalments.map(({ id, date, total }) => (
                <tr key={String(id)}>
                  <td>
                    <span className="k-ltr">#{String(id)}</span>
                  </td>
                  <td>
                    <span className="k-ltr">{String(date)}</span>
                  </td>
                  <td>{formatNumber(Number(total))} د.ع</td>
                </tr>
              ))}
            </tbody>
          </table>
        </div>
      )}
      {command.refused && <p className="k-warn text-xs">رفضه KESTAV عند آخر محاولة؛ يمكنك حفظ طلب جديد بدلاً منه.</p>}
      <footer className="flex items-center justify-between gap-2 pt-2">
        <span className="k-faint text-xs">
          <Sentence text={`محفوظ ${formatDateTime(command.created)}`} />
        </span>
        {onChoose && (
          <button type="button" className="k-btn sm" aria-pressed={isChosen} disabled={disabled} onClick={onChoose}>
            {isChosen ? 'الطلب مختار' : 'اختيار هذا الطلب'}
          </button>
        )}
      </footer>
    </article>
  )
}
