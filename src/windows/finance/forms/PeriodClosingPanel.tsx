import { useState } from 'react'
import { baghdadToday } from '../../../../shared/baghdadTime'
import { finance } from '../../../api/kestav/finance'
import { DRAFT_SCOPE } from '../../../marks'
import { BusyButton } from '../../../ui/BusyButton'
import { FeatureExplainer } from '../../../ui/FeatureExplainer'
import { MonthField } from '../../../ui/fields/MonthField'
import { Sentence } from '../../../ui/Sentence'
import { FormFailure } from '../FinanceDrawer'
import { useFinanceCommand } from '../useFinanceCommand'

const STEPS = [
  { operation: 'period.close', label: 'إقفال الشهر', done: 'تم إقفال الفترة' },
  { operation: 'period.reopen', label: 'إعادة فتح الشهر', done: 'تم فتح الفترة' },
]

type PeriodStep = { step: (typeof STEPS)[number]; month: string; reason: string }

/** Closes a month for every voucher, or opens it again. */
export function PeriodClosingPanel({ online }: { online: boolean }) {
  const [month, setMonth] = useState(() => baghdadToday().slice(0, 7))
  const [reason, setReason] = useState('')
  /** What the last step has done. */
  const [done, setDone] = useState('')
  const write = useFinanceCommand<PeriodStep>('finance', {
    send: ({ key, body: { step, month, reason } }) => {
      const [year, number] = month.split('-').map(Number)
      return finance.command(step.operation, { year, month: number, reason }, key)
    },
    onSaved: (_, { step, month }) => setDone(`${step.done} · ${month}`),
  })
  const open = write.open?.body.step
  const [pressed, setPressed] = useState<PeriodStep['step'] | null>(null)
  return (
    <section className="k-box mt-2 grid gap-2" aria-label="إقفال الفترة" {...DRAFT_SCOPE}>
      <h4 className="flex items-center gap-2 font-semibold">
        إقفال الفترة
        <FeatureExplainer text="إقفال الشهر يمنع الترحيل أو العكس فيه. راجع السندات المعلقة قبل الإقفال، وفتح الفترة مجدداً يتطلب سبباً محفوظاً في سجل العمليات." />
      </h4>
      <MonthField aria-label="الفترة المالية" disabled={write.locked} value={month} onChange={setMonth} />
      <input
        className="k-input"
        aria-label="سبب إقفال أو فتح الفترة"
        placeholder="سبب العملية"
        disabled={write.locked}
        value={reason}
        onChange={(event) => setReason(event.target.value)}
      />
      <div className="flex gap-2">
        {STEPS.map((step) => (
          <BusyButton
            key={step.operation}
            className="k-btn"
            busy={write.isPending && pressed === step}
            disabled={
              write.isPending || !online || month < '1000' || !reason.trim() || (open !== undefined && open !== step)
            }
            onClick={() => {
              setDone('')
              setPressed(step)
              write.submit(() => ({ step, month, reason }))
            }}
          >
            {step.label}
          </BusyButton>
        ))}
      </div>
      <FormFailure error={write.isPending ? null : write.error} says={write.says} />
      <p role="status">
        <Sentence text={done} />
      </p>
    </section>
  )
}
