import { useState } from 'react'
import type { AttendanceCalendar } from '../../../api/kestav/hr'
import { NO_DRAFT } from '../../../marks'
import { FilterMonth } from '../../../ui/fields/FilterDate'
import { SelectField } from '../../../ui/fields/SelectField'
import { useRead } from '../../../ui/lists/useRead'
import { FailureNote } from '../../../ui/writes/FailureNote'
import { hrMonth } from '../hrTime'
import { hrLabel } from '../hrWords'
import { hrQueries } from '../queries'
import { monthCells, weekCount, weekOf } from './monthCells'

type Day = AttendanceCalendar['rows'][number]

const DAY_HEADS = ['اث', 'ثل', 'أر', 'خم', 'جم', 'سب', 'أح']
const TONES: Record<string, string> = {
  absent: 'danger',
  present: 'success',
  late: 'success',
  holiday: 'neutral',
}

/** How somebody's month went, day by day. */
export function AttendanceMonthCalendar({ personId }: { personId: number }) {
  const [month, setMonth] = useState(hrMonth)
  /** 0 is the whole month. */
  const [week, setWeek] = useState(0)
  const { data, error, isLoading, isPlaceholderData } = useRead(hrQueries.calendar(personId, month))
  const cells = monthCells(data?.rows ?? [])
  return (
    <section className="k-section" aria-label="تقويم دوام الموظف">
      <h3>تقويم الدوام</h3>
      <div className="my-2 flex gap-2" {...NO_DRAFT}>
        <FilterMonth
          className="h-9"
          aria-label="شهر تقويم الدوام"
          value={month}
          onChange={(next) => {
            setMonth(next)
            setWeek(0)
          }}
        />
        <SelectField
          aria-label="طريقة عرض تقويم الدوام"
          className="h-9"
          value={week}
          onChange={setWeek}
          options={[
            { value: 0, label: 'الشهر كامل' },
            ...Array.from({ length: weekCount(cells) }, (_, index) => ({
              value: index + 1,
              label: `الأسبوع ${index + 1}`,
            })),
          ]}
        />
      </div>
      {isLoading && <p>تحميل الدوام…</p>}
      <FailureNote error={error} />
      {data && (
        <div className="hr-month" aria-busy={isPlaceholderData} style={{ opacity: isPlaceholderData ? 0.5 : 1 }}>
          {DAY_HEADS.map((head) => (
            <span key={head} className="head">
              {head}
            </span>
          ))}
          {weekOf(cells, week).map((day, index) =>
            // biome-ignore lint/suspicious/noArrayIndexKey: the empty cells before the first day
            day ? <DayCell key={day.date} day={day} /> : <span key={index} />,
          )}
        </div>
      )}
      <p className="mt-2 text-xs text-ink-faint">
        مرّر المؤشر لعرض الوردية والساعات. بدون نت تُعرض الأشهر التي فتحتها وحُفظت على هذا الجهاز.
      </p>
    </section>
  )
}

function DayCell({ day }: { day: Day }) {
  const { date, state, shift, holiday, check_in, check_out, leave_days } = day
  const label = hrLabel(state)
  const hint = [
    date,
    label,
    shift?.name,
    holiday,
    check_in && `${check_in} — ${check_out || 'لم ينصرف'}`,
    leave_days > 0 && `إجازة ${leave_days} يوم`,
  ]
  return (
    <div
      className="day"
      data-tone={Object.hasOwn(TONES, state) ? TONES[state] : undefined}
      title={hint.filter(Boolean).join(' · ')}
    >
      <b>{Number(date.slice(8))}</b>
      {label}
      {leave_days > 0 && state !== 'leave' && <div>إجازة {leave_days}</div>}
    </div>
  )
}
