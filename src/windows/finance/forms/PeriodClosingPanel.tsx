import { useState } from 'react'
import { finance } from '../../../api/kestav/finance'
import { BusyButton } from '../../../ui/BusyButton'
import { FeatureExplainer } from '../../../ui/FeatureExplainer'
import { failureMessage } from '../../../ui/failures'
import { MonthField } from '../../../ui/MonthField'
import { financeToday } from '../financeToday'
import { useFinanceWrite } from '../useFinanceWrite'

const STEPS = [
  { operation: 'period.close', label: 'إقفال الشهر', done: 'تم إقفال الفترة' },
  { operation: 'period.reopen', label: 'إعادة فتح الشهر', done: 'تم فتح الفترة' },
]

/** Closes a month for every voucher, or opens it again. */
export function PeriodClosingPanel({ online }: { online: boolean }) {
  const [month, setMonth] = useState(() => financeToday().slice(0, 7))
  const [reason, setReason] = useState('')
  const [message, setMessage] = useState('')
  const write = useFinanceWrite({
    send: async ({ operation, done }: (typeof STEPS)[number]) => {
      const [year, number] = month.split('-').map(Number)
      await finance.command(operation, { year, month: number, reason })
      return done
    },
    onSaved: setMessage,
    onFailed: (error) => setMessage(failureMessage(error)),
    report: () => {},
  })
  return (
    <section className="k-box mt-2 grid gap-2" aria-label="إقفال الفترة" data-draft-scope>
      <h4 className="flex items-center gap-2 font-semibold">
        إقفال الفترة
        <FeatureExplainer text="إقفال الشهر يمنع الترحيل أو العكس فيه. راجع السندات المعلقة قبل الإقفال، وفتح الفترة مجدداً يتطلب سبباً محفوظاً في سجل العمليات." />
      </h4>
      <MonthField aria-label="الفترة المالية" value={month} onChange={setMonth} />
      <input
        className="k-input"
        aria-label="سبب إقفال أو فتح الفترة"
        placeholder="سبب العملية"
        value={reason}
        onChange={(event) => setReason(event.target.value)}
      />
      <div className="flex gap-2">
        {STEPS.map((step) => (
          <BusyButton
            key={step.operation}
            className="k-btn"
            busy={write.isPending && write.variables === step}
            disabled={write.isPending || !online || !month || !reason.trim()}
            onClick={() => {
              setMessage('')
              write.mutate(step)
            }}
          >
            {step.label}
          </BusyButton>
        ))}
      </div>
      <p role="status">{message}</p>
    </section>
  )
}
