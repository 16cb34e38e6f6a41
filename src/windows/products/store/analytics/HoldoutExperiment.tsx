import { useRef, useState } from 'react'
import { type StoreAnalyticsDashboard, storeAnalytics } from '../../../../api/kestav/storeAnalytics'
import { formatNumber } from '../../../../format'
import { DRAFT_SCOPE } from '../../../../marks'
import { BusyButton } from '../../../../ui/BusyButton'
import { useUnfinishedField } from '../../../../ui/dialogs/useUnfinishedField'
import { FigureInput } from '../../../../ui/fields/FigureInput'
import { useWrite } from '../../../../ui/writes/useWrite'
import { Percent } from '../Percent'

type Experiment = StoreAnalyticsDashboard['recommendations']['experiment']

/** Some visitors see no recommendations; the others show what recommendations are worth. */
export function HoldoutExperiment({ experiment, isAdmin }: { experiment: Experiment; isAdmin: boolean }) {
  return (
    <section aria-label="تجربة المقارنة" className="grid gap-1.5 pt-3 pb-1.5">
      <h3 className="font-semibold">تجربة المقارنة</h3>
      <p>{experiment ? <Comparison experiment={experiment} /> : 'متوقفة: كل الزوار يرون التوصيات.'}</p>
      {isAdmin && <HoldoutShare stored={experiment?.holdout_pct ?? 0} />}
    </section>
  )
}

const Comparison = ({ experiment }: { experiment: NonNullable<Experiment> }) => (
  <>
    <Percent value={experiment.holdout_pct} /> من الزوار لا يرون التوصيات. تحويلهم{' '}
    <Percent value={experiment.holdout.conversion_rate} /> ({formatNumber(experiment.holdout.sessions)} جلسة) مقابل{' '}
    <Percent value={experiment.exposed.conversion_rate} /> لمن يراها ({formatNumber(experiment.exposed.sessions)} جلسة).
    {!experiment.enough_data && (
      <span className="k-faint">
        {' '}
        البيانات غير كافية للحكم بعد (نحتاج {formatNumber(experiment.min_sessions_per_group)} جلسة على الأقل في كل
        مجموعة).
      </span>
    )}
  </>
)

function HoldoutShare({ stored }: { stored: number }) {
  // Figures that are read later leave the field alone.
  const [share, setShare] = useState(String(stored))
  const save = useWrite({
    send: () => storeAnalytics.setExperiment(Number(share)),
    // The marks keep "%" behind its number.
    success: (_nothing, { holdout_pct }) =>
      holdout_pct ? `تجربة التوصيات: \u2066${holdout_pct}%\u2069 بلا توصيات` : 'أُوقفت التجربة',
    refreshes: ['storeAnalytics'],
  })
  const place = useRef<HTMLDivElement>(null)
  const unfinished = useUnfinishedField(place)
  return (
    <div ref={place} className="flex flex-wrap items-center gap-2" {...DRAFT_SCOPE}>
      <span className="k-soft">نسبة من لا يرى التوصيات</span>
      <FigureInput
        kind="fraction"
        className="w-20"
        aria-label="نسبة من لا يرى التوصيات"
        value={share}
        onChange={setShare}
      />
      %
      <BusyButton className="k-btn" busy={save.isPending} onClick={() => unfinished.refuse() || save.mutate()}>
        حفظ
      </BusyButton>
      {unfinished.message && (
        <p className="k-bad" role="alert">
          {unfinished.message}
        </p>
      )}
    </div>
  )
}
