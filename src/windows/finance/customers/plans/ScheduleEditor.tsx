import { useQueryClient } from '@tanstack/react-query'
import { useState } from 'react'
import { customers, type InstalmentPlan, type RescheduleRequest } from '../../../../api/kestav/customers'
import { ConnectionStore } from '../../../../state/connection'
import { FeatureExplainer } from '../../../../ui/FeatureExplainer'
import { DateField } from '../../../../ui/fields/DateField'
import { NumberInput } from '../../../../ui/fields/NumberInput'
import { TextAreaField } from '../../../../ui/fields/TextField'
import { formatMoney } from '../../../../ui/formatMoney'
import { Money } from '../../../../ui/Money'
import { Figures } from '../Figures'
import { afterCommand, planKey } from '../queries'
import { useCustomerCommand } from '../useCustomerCommand'
import { PlanDialog } from './PlanDialog'
import { ScheduleHistory } from './ScheduleHistory'
import {
  isPaidInFull,
  isRescheduled,
  isScheduleValid,
  rowProblem,
  rowsTotal,
  type ScheduleRow,
  scheduleRows,
  shortReason,
} from './scheduleRows'

type ScheduleEditorProps = {
  loaded: InstalmentPlan
  isReloading: boolean
  onReload: () => void
  /** Another number of instalments is wanted. */
  onDivide: (plan: InstalmentPlan) => void
  onClose: () => void
}

/** Moves the dates and amounts of a plan's instalments; the debt and what is paid stay as they are. */
export function ScheduleEditor({ loaded, onDivide, ...props }: ScheduleEditorProps) {
  const client = useQueryClient()
  const online = ConnectionStore((s) => s.status === 'online')
  const [plan, setPlan] = useState(loaded)
  const [rows, setRows] = useState(() => scheduleRows(loaded))
  const [reason, setReason] = useState('')

  const save = useCustomerCommand<RescheduleRequest, InstalmentPlan>({
    send: ({ key, body }) => customers.reschedule(plan.customer_id, plan.id, body, key),
    success: () => 'تم حفظ جدولة الأقساط دون تغيير أصل الدين أو المدفوع',
    onSaved: (saved) => {
      client.setQueryData(planKey(saved.customer_id, saved.id), saved)
      setPlan(saved)
      setRows(scheduleRows(saved))
      setReason('')
    },
    refreshes: afterCommand('finance', 'reports'),
  })
  const isChanged = isRescheduled(plan, rows) || reason.trim() !== ''
  const total = rowsTotal(rows)
  const problem = rowProblem(plan, rows)
  return (
    <PlanDialog
      title={`جدولة الأقساط #${plan.id}`}
      subtitle={`${plan.invoice_id ? `فاتورة #${plan.invoice_id}` : 'دين مستقل'} · تعديل توزيع المتبقي ومواعيد الاستحقاق`}
      explainer={{
        label: 'شرح إعادة الجدولة',
        text: 'تغيّر قيمة الأقساط المتبقية ومواعيدها، مع بقاء أصل الدين ومجموع المدفوع ثابتين. القسط المسدد يبقى محفوظاً، ولا يجوز خفض قسط دون مدفوعه. لا تنشأ حركة صندوق أو إيراد. سبب التعديل والجدول السابق محفوظان، وأي تحصيل أحدث يتطلب تحميل الجدول من جديد.',
      }}
      closeLabel="إغلاق الجدولة"
      save={save}
      isChanged={isChanged}
      isReady={reason !== '' && !shortReason(reason) && isScheduleValid(plan, rows)}
      saveLabel="حفظ الجدولة"
      reloadLabel="تحميل أحدث جدول"
      questions={{
        reload: { message: 'تحميل الجدول الأحدث يلغي التعديلات التي لم تحفظ.', confirmLabel: 'تحميل الجدول' },
        close: { message: 'إغلاق النافذة يلغي التعديلات التي لم تحفظ.', confirmLabel: 'إغلاق دون حفظ' },
      }}
      {...props}
      onSubmit={() => save.submit(() => ({ revision: plan.revision, reason, installments: rows }))}
    >
      {({ isBusy }) => (
        <>
          <Figures
            className="full"
            figures={[
              { label: 'أصل الدين', amount: plan.total },
              { label: 'المدفوع المحفوظ', amount: plan.paid },
              { label: 'المتبقي', amount: plan.total - plan.paid },
            ]}
          />
          <div className="full flex items-center gap-2">
            <button
              type="button"
              className="k-btn"
              disabled={isBusy || isChanged || !online}
              onClick={() => onDivide(plan)}
            >
              تغيير عدد الأقساط المتاحة
            </button>
            <FeatureExplainer
              label="شرح تغيير عدد الأقساط"
              text="قسّم الأقساط التي لم ترتبط بدفعة سابقة. الأقساط المرتبطة بالسداد أو العكس تبقى محفوظة. احفظ تعديلك الحالي أو أعد تحميل الجدول قبل فتح التقسيم."
            />
          </div>
          <ScheduleTable plan={plan} rows={rows} isBusy={isBusy} onChange={setRows} />
          <p className={total === plan.total ? 'full' : 'full k-bad'} role={total === plan.total ? undefined : 'alert'}>
            مجموع الجدول: {formatMoney(total)} · المطلوب: {formatMoney(plan.total)}
          </p>
          {problem && (
            <p className="full k-bad" role="alert">
              {problem}
            </p>
          )}
          <TextAreaField
            wide
            label="سبب إعادة الجدولة"
            required
            placeholder="مثلاً: طلب العميل تأجيل موعد الاستحقاق"
            rows={2}
            maxLength={500}
            disabled={isBusy}
            error={shortReason(reason)}
            value={reason}
            onChange={setReason}
          />
          <ScheduleHistory plan={plan} />
        </>
      )}
    </PlanDialog>
  )
}

type ScheduleTableProps = {
  plan: InstalmentPlan
  rows: readonly ScheduleRow[]
  isBusy: boolean
  onChange: (rows: ScheduleRow[]) => void
}

const ScheduleTable = ({ plan, rows, isBusy, onChange }: ScheduleTableProps) => (
  <div className="k-panel full max-h-80 overflow-auto">
    <table className="k-table min-w-[620px]">
      <caption className="k-sr">تعديل جدول الأقساط</caption>
      <thead>
        <tr>
          <th className="w-20">القسط</th>
          <th className="w-44">الاستحقاق</th>
          <th className="w-40">قيمة القسط</th>
          <th>المدفوع</th>
          <th>المتبقي</th>
        </tr>
      </thead>
      <tbody>
        {plan.installments.map((instalment, place) => {
          const { id, number, paid } = instalment
          const row = rows[place] ?? { id, date: instalment.date, total: instalment.total }
          const isSettled = isPaidInFull(instalment)
          const change = (edit: Partial<ScheduleRow>) =>
            onChange(rows.map((other, index) => (index === place ? { ...other, ...edit } : other)))
          return (
            <tr key={id}>
              <td>
                <div className="k-ltr">#{number}</div>
                {isSettled && <div className="sub">مسدد</div>}
              </td>
              <td>
                <DateField
                  className="h-8"
                  aria-label={`استحقاق القسط ${number}`}
                  disabled={isBusy || isSettled}
                  value={row.date}
                  onChange={(date) => change({ date })}
                />
              </td>
              <td>
                <NumberInput
                  className="h-8"
                  label={`قيمة القسط ${number}`}
                  disabled={isBusy || isSettled}
                  value={row.total}
                  onChange={(amount) => change({ total: amount })}
                />
              </td>
              <td>
                <Money amount={paid} />
              </td>
              <td>
                <Money amount={Math.max(0, row.total - paid)} />
              </td>
            </tr>
          )
        })}
      </tbody>
    </table>
  </div>
)
