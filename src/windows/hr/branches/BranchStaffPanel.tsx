import { UserPlus, X } from 'lucide-react'
import { useState } from 'react'
import { branches } from '../../../api/kestav/branches'
import { DRAFT_SCOPE } from '../../../marks'
import { BusyButton } from '../../../ui/BusyButton'
import { SelectField } from '../../../ui/fields/SelectField'
import { IconButton } from '../../../ui/IconButton'
import { intoView } from '../../../ui/intoView'
import { pressedOnce } from '../../../ui/keys/pressedOnce'
import { useRead } from '../../../ui/lists/useRead'
import { PanelCard } from '../../../ui/PanelCard'
import { FailureNote } from '../../../ui/writes/FailureNote'
import { useWrite } from '../../../ui/writes/useWrite'
import { branchQueries } from './queries'

type Mode = 'extra' | 'move'
type Assignment = { personId: number; branchId: number; mode: Mode }

const MODES: { value: Mode; label: string }[] = [
  { value: 'extra', label: 'يعمل أيضاً في هذا الفرع' },
  { value: 'move', label: 'نقله إلى هذا الفرع (أساسي)' },
]

type BranchStaffPanelProps = { branchId: number; active: boolean; online: boolean }

/** Who works in a branch. Its form stays as it is when another branch is looked at. */
export function BranchStaffPanel({ branchId, active, online }: BranchStaffPanelProps) {
  const people = useRead({ ...branchQueries.people, enabled: active })
  const [adding, setAdding] = useState(false)
  const [chosen, setChosen] = useState<number | null>(null)
  const [mode, setMode] = useState<Mode>('extra')

  const assign = useWrite({
    send: ({ personId, branchId: branch_id, mode }: Assignment) => branches.assignPerson(personId, { branch_id, mode }),
    success: ({ mode }) => (mode === 'move' ? 'نُقل الموظف — السجلات السابقة بقيت بفروعها' : 'أُضيف الموظف للفرع'),
    report: (sent) => {
      // By now the form may serve somebody else or another branch.
      if (sent.personId !== chosen || sent.branchId !== branchId) return
      setAdding(false)
      setChosen(null)
    },
    refreshes: ['branches'],
  })
  const unassign = useWrite({
    send: (sent: { personId: number; branchId: number }) => branches.unassignPerson(sent.personId, sent.branchId),
    success: () => 'أُزيل تعيين الموظف من الفرع',
    refreshes: ['branches'],
  })

  const rows = people.data?.rows ?? []
  const worksHere = ({ home_branch_id, extras }: (typeof rows)[number]) =>
    home_branch_id === branchId || extras.some((extra) => extra.branch_id === branchId)
  const members = rows.filter(worksHere)
  const candidates = rows.filter((person) => !worksHere(person))
  const person = candidates.find(({ id }) => id === chosen)
  return (
    <PanelCard
      title="موظفو الفرع"
      actions={
        <button
          type="button"
          className="k-btn sm"
          aria-expanded={adding}
          disabled={!online || !people.data}
          onClick={() => setAdding(true)}
        >
          <UserPlus className="i" />
          تعيين موظف
        </button>
      }
    >
      <FailureNote error={people.error} missing="الموظفين" />
      {people.isLoading && <p className="k-faint">جارٍ التحميل…</p>}
      {people.data && members.length === 0 && <p className="k-faint">لا موظفين معيّنين</p>}
      {members.map(({ id, name, home_branch_id }) => {
        const isHome = home_branch_id === branchId
        return (
          <div key={id} className="k-row">
            <span>
              {name} <span className="k-faint">({isHome ? 'أساسي' : 'إضافي'})</span>
            </span>
            {!isHome && (
              <IconButton
                label={`إزالة ${name} من الفرع`}
                size="small"
                disabled={!online || unassign.isPending}
                onClick={pressedOnce(() => unassign.mutate({ personId: id, branchId }))}
              >
                <X className="i s" />
              </IconButton>
            )}
          </div>
        )
      })}
      {adding && (
        <div ref={intoView} className="k-box mt-2 grid gap-2" {...DRAFT_SCOPE}>
          <SelectField
            aria-label="الموظف"
            placeholder="اختر موظفاً…"
            value={person?.id ?? null}
            onChange={setChosen}
            options={candidates.map(({ id, name, home_branch }) => ({
              value: id,
              label: `${name} — ${home_branch || 'بلا فرع'}`,
            }))}
          />
          <SelectField aria-label="نوع التعيين" value={mode} onChange={setMode} options={MODES} />
          <div className="flex gap-2">
            <BusyButton
              className="k-btn primary k-grow"
              busy={assign.isPending}
              disabled={!person || !online}
              onClick={() => person && assign.mutate({ personId: person.id, branchId, mode })}
            >
              حفظ
            </BusyButton>
            <button type="button" className="k-btn" onClick={() => setAdding(false)}>
              إلغاء
            </button>
          </div>
        </div>
      )}
    </PanelCard>
  )
}
