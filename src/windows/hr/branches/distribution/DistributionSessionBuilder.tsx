import { useQuery } from '@tanstack/react-query'
import { Trash2 } from 'lucide-react'
import { useState } from 'react'
import { branches, type DistributionItemInput } from '../../../../api/kestav/branches'
import { branchesMetaQuery } from '../../../../navigation/branchesMeta'
import { BusyButton } from '../../../../ui/BusyButton'
import { failureMessage } from '../../../../ui/failures'
import { IconButton } from '../../../../ui/IconButton'
import { PanelCard } from '../../../../ui/PanelCard'
import { SelectField } from '../../../../ui/SelectField'
import { Sentence } from '../../../../ui/Sentence'
import { useWrite } from '../../../../ui/useWrite'
import { accountOptions } from '../accountOptions'
import { branchQueries } from '../queries'
import { typedNumber } from '../typedNumber'
import { describeDistributionItem } from './distributionItem'
import { StockItemPicker } from './StockItemPicker'

const LEAST_TITLE = 3

const MODES = [
  { value: 'extra', label: 'يعمل أيضاً هناك' },
  { value: 'move', label: 'نقل (فرع أساسي)' },
] as const

type DistributionSessionBuilderProps = {
  active: boolean
  online: boolean
  onClose: () => void
  onSaved: (id: number) => void
}

type PickerProps = { active: boolean; onAdd: (item: DistributionItemInput) => void }

/** Collects what a session is to move. The server judges it once it is saved. */
export function DistributionSessionBuilder({ active, online, onClose, onSaved }: DistributionSessionBuilderProps) {
  const [title, setTitle] = useState('')
  const [items, setItems] = useState<readonly { key: string; item: DistributionItemInput }[]>([])
  const add = (item: DistributionItemInput) => setItems((now) => [...now, { key: crypto.randomUUID(), item }])
  const save = useWrite({
    send: () =>
      branches.distributionCreate(
        title.trim(),
        items.map(({ item }) => item),
      ),
    report: (_sent, { session }) => onSaved(session.id),
    refreshes: ['branches'],
  })
  return (
    <div className="branch-sheet" data-draft-scope>
      {/* What is added while the session is being saved would be lost. */}
      <fieldset className="contents" disabled={save.isPending}>
        <input
          className="k-input"
          aria-label="عنوان الجلسة"
          placeholder="عنوان الجلسة"
          value={title}
          onChange={(event) => setTitle(event.target.value)}
        />
        <StockItemPicker active={active} onAdd={add} />
        <CashItemPicker active={active} onAdd={add} />
        <StaffItemPicker active={active} onAdd={add} />
        <PanelCard title={`العناصر المختارة (${items.length})`}>
          {items.length === 0 && <p className="k-faint">لم تختر شيئاً بعد — لا شيء يُنفَّذ افتراضياً</p>}
          {items.map(({ key, item }) => (
            <div key={key} className="k-row">
              <span>
                <Sentence text={describeDistributionItem(item)} />
              </span>
              <IconButton
                label="حذف العنصر"
                size="small"
                tone="danger"
                onClick={() => setItems((now) => now.filter((other) => other.key !== key))}
              >
                <Trash2 className="i s" />
              </IconButton>
            </div>
          ))}
        </PanelCard>
        <div className="flex gap-2">
          <BusyButton
            className="k-btn primary"
            busy={save.isPending}
            disabled={!online || items.length === 0 || title.trim().length < LEAST_TITLE}
            onClick={() => save.mutate()}
          >
            حفظ ومعاينة
          </BusyButton>
          <button type="button" className="k-btn" onClick={onClose}>
            إلغاء
          </button>
        </div>
      </fieldset>
    </div>
  )
}

const AddButton = ({ disabled, onClick }: { disabled: boolean; onClick: () => void }) => (
  <button type="button" className="k-btn" disabled={disabled} onClick={onClick}>
    إضافة
  </button>
)

function CashItemPicker({ active, onAdd }: PickerProps) {
  const { data: meta, error } = useQuery({ ...branchQueries.cashMeta, enabled: active })
  const [fromId, setFromId] = useState<number | null>(null)
  const [toId, setToId] = useState<number | null>(null)
  const [text, setText] = useState('')
  const accounts = meta?.accounts ?? []
  const to = toId === fromId ? null : toId
  const amount = typedNumber(text)
  return (
    <PanelCard title="أموال">
      {error && <p className="k-bad">{failureMessage(error)}</p>}
      <div className="branch-picker">
        <SelectField
          aria-label="الصندوق المصدر"
          placeholder="من صندوق…"
          value={fromId}
          onChange={setFromId}
          options={accountOptions(accounts.filter(({ can_send_from }) => can_send_from))}
        />
        <SelectField
          aria-label="الصندوق المستلم"
          placeholder="إلى صندوق…"
          value={to}
          onChange={setToId}
          options={accountOptions(accounts.filter(({ id }) => id !== fromId))}
        />
        <input
          className="k-input num"
          inputMode="numeric"
          aria-label="المبلغ"
          placeholder="المبلغ"
          value={text}
          onChange={(event) => setText(event.target.value)}
        />
        <AddButton
          disabled={fromId === null || to === null || amount === 0}
          onClick={() =>
            fromId !== null &&
            to !== null &&
            onAdd({ type: 'cash', from_account_id: fromId, to_account_id: to, amount })
          }
        />
      </div>
    </PanelCard>
  )
}

function StaffItemPicker({ active, onAdd }: PickerProps) {
  const { data: people, error } = useQuery({ ...branchQueries.people, enabled: active })
  const { data: meta } = useQuery({ ...branchesMetaQuery, enabled: active })
  const [employeeId, setEmployeeId] = useState<number | null>(null)
  const [branchId, setBranchId] = useState<number | null>(null)
  const [mode, setMode] = useState<'extra' | 'move'>('extra')
  return (
    <PanelCard title="موظفون">
      {error && <p className="k-bad">{failureMessage(error)}</p>}
      <div className="branch-picker">
        <SelectField
          aria-label="الموظف"
          placeholder="الموظف…"
          value={employeeId}
          onChange={setEmployeeId}
          options={(people?.rows ?? []).map(({ id, name, home_branch }) => ({
            value: id,
            label: `${name} — ${home_branch}`,
          }))}
        />
        <SelectField
          aria-label="فرع الموظف"
          placeholder="الفرع…"
          value={branchId}
          onChange={setBranchId}
          options={(meta?.scope.branches ?? []).map(({ id, name }) => ({ value: id, label: name }))}
        />
        <SelectField aria-label="نوع التعيين" value={mode} onChange={setMode} options={MODES} />
        <AddButton
          disabled={employeeId === null || branchId === null}
          onClick={() =>
            employeeId !== null &&
            branchId !== null &&
            onAdd({ type: 'staff', employee_id: employeeId, branch_id: branchId, mode })
          }
        />
      </div>
    </PanelCard>
  )
}
