import { CalendarDays } from 'lucide-react'
import { useState } from 'react'
import { baghdadToday } from '../../../../shared/baghdadTime'
import type { HrLookups } from '../../../api/kestav/hr'
import { ConnectionStore } from '../../../state/connection'
import { FormDialog } from '../../../ui/dialogs/FormDialog'
import { CheckField } from '../../../ui/fields/CheckField'
import { DateField } from '../../../ui/fields/DateField'
import { LabeledField } from '../../../ui/fields/LabeledField'
import { SelectField } from '../../../ui/fields/SelectField'
import { TextField } from '../../../ui/fields/TextField'
import { useHrCommand } from '../actions/useHrCommand'

/** The days on which a branch works or rests against its shifts. */
export function WorkCalendarDialog({ lookups, onClose }: { lookups: HrLookups; onClose: () => void }) {
  const { branches, calendar } = lookups
  const online = ConnectionStore((s) => s.status === 'online')
  const save = useHrCommand({ record: 'calendar.save', onSaved: onClose })
  const [branchId, setBranchId] = useState(branches[0]?.id ?? null)
  const [date, setDate] = useState(baghdadToday)
  const [title, setTitle] = useState('')
  const [working, setWorking] = useState(false)
  /** What the fields held before the user changed them. */
  const [loaded, setLoaded] = useState({ title, working })
  const isTouched = title !== loaded.title || working !== loaded.working
  const entryOn = (branch: number | null, day: string) =>
    calendar.find((entry) => entry.branch_id === branch && entry.on_date === day)

  function goTo(branch: number | null, day: string) {
    const entry = entryOn(branch, day)
    const next = { title: entry?.title ?? '', working: entry?.working ?? false }
    setBranchId(branch)
    setDate(day)
    setLoaded(next)
    // Whoever names the day first and chooses it then keeps the name.
    if (!entry && isTouched) return
    setTitle(next.title)
    setWorking(next.working)
  }

  function send() {
    const existing = entryOn(branchId, date)
    save.submit(() => ({
      action: 'calendar.save',
      payload: { branch_id: branchId, on_date: date, title, working, ...(existing && { version: existing.version }) },
    }))
  }

  const problem = branchId === null ? 'اختر الفرع' : !date ? 'اختر التاريخ' : !title.trim() ? 'اكتب اسم المناسبة' : null
  const saved = entryOn(branchId, date)
  // Somebody else may have saved the day meanwhile.
  const isReplaced = saved && (saved.title !== loaded.title || saved.working !== loaded.working)
  const own = calendar.filter((entry) => entry.branch_id === branchId)
  return (
    <FormDialog
      title="تقويم العمل والعطل"
      icon={CalendarDays}
      write={save}
      problem={problem}
      submitLabel="حفظ اليوم"
      disabled={!online}
      touched={isTouched}
      onSubmit={send}
      onClose={onClose}
    >
      <fieldset className="contents" disabled={!online}>
        <LabeledField label="الفرع" required>
          <SelectField
            value={branchId}
            onChange={(branch) => goTo(branch, date)}
            options={branches.map(({ id, name }) => ({ value: id, label: name }))}
          />
        </LabeledField>
        <LabeledField label="التاريخ" required>
          <DateField value={date} onChange={(day) => goTo(branchId, day)} />
        </LabeledField>
        <TextField label="اسم المناسبة" required maxLength={150} value={title} onChange={setTitle} />
        <CheckField label="يوم عمل استثنائي" checked={working} onChange={setWorking} />
      </fieldset>
      {isReplaced && (
        <p className="k-note" data-tone="warning" role="status">
          المحفوظ الآن لهذا اليوم: «{saved.title}» · {saved.working ? 'عمل' : 'عطلة'}. الحفظ يستبدله.
        </p>
      )}
      <p className="k-note">اليوم غير المحدد كيوم عمل يُحسب عطلة. الفترات المعتمدة تحتاج تسوية قبل تعديل التقويم.</p>
      {own.length > 0 && (
        <div className="k-options max-h-44 overflow-auto" style={{ margin: 0 }}>
          {own.map((entry) => (
            <button key={entry.id} type="button" disabled={!online} onClick={() => goTo(branchId, entry.on_date)}>
              <span className="k-grow">
                {entry.title} · {entry.working ? 'عمل' : 'عطلة'}
              </span>
              <span className="k-ltr text-ink-soft">{entry.on_date}</span>
            </button>
          ))}
        </div>
      )}
    </FormDialog>
  )
}
