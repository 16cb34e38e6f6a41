import { Trash2 } from 'lucide-react'
import { useRef, useState } from 'react'
import { branches, type DistributionItemInput } from '../../../../api/kestav/branches'
import { DRAFT_SCOPE, KEEP_CLEAR, UNSAVED_WORK } from '../../../../marks'
import { branchesMetaQuery } from '../../../../navigation/branchesMeta'
import { BusyButton } from '../../../../ui/BusyButton'
import { CommandNotes } from '../../../../ui/dialogs/CommandNotes'
import { useLeaveQuestion } from '../../../../ui/dialogs/useLeaveQuestion'
import { NumberInput } from '../../../../ui/fields/NumberInput'
import { SelectField } from '../../../../ui/fields/SelectField'
import { IconButton } from '../../../../ui/IconButton'
import { intoView } from '../../../../ui/intoView'
import { pressedOnce } from '../../../../ui/keys/pressedOnce'
import { useRead } from '../../../../ui/lists/useRead'
import { PanelCard } from '../../../../ui/PanelCard'
import { Sentence } from '../../../../ui/Sentence'
import { FailureNote } from '../../../../ui/writes/FailureNote'
import { useCommand } from '../../../../ui/writes/useCommand'
import { accountOptions } from '../accountOptions'
import { branchQueries } from '../queries'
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
  const save = useCommand<{ title: string; items: DistributionItemInput[] }, { session: { id: number } }>('unkeyed', {
    record: 'distributions/new',
    inAnyBranch: true,
    send: ({ body }) => branches.distributionCreate(body.title, body.items),
    onSaved: ({ session }) => onSaved(session.id),
    refreshes: ['branches'],
  })
  const place = useRef<HTMLDivElement>(null)
  const { leave, question } = useLeaveQuestion(place)
  return (
    <div ref={place} className="contents" {...DRAFT_SCOPE} {...(items.length > 0 && UNSAVED_WORK)}>
      {/* What is added while the session is being saved would be lost. */}
      <fieldset className="contents" disabled={save.locked}>
        <div className="branch-sheet">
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
        </div>
        {/* Below the list of goods nobody would see that something was added. */}
        <PanelCard
          title={`العناصر المختارة (${items.length})`}
          className="flex-none [&>.rows]:max-h-25 [&>.rows]:overflow-auto"
        >
          {items.length === 0 && <p className="k-faint">لم تختر شيئاً بعد — لا شيء يُنفَّذ افتراضياً</p>}
          {items.map(({ key, item }) => (
            <div key={key} ref={intoView} className="k-row">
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
        <CommandNotes write={save} />
        <div className="flex gap-2" {...KEEP_CLEAR}>
          <BusyButton
            className="k-btn primary"
            busy={save.isPending}
            disabled={!online || items.length === 0 || title.trim().length < LEAST_TITLE}
            onClick={() => save.submit(() => ({ title: title.trim(), items: items.map(({ item }) => item) }))}
          >
            حفظ ومعاينة
          </BusyButton>
          <button type="button" className="k-btn" onClick={() => leave(onClose)}>
            إلغاء
          </button>
        </div>
      </fieldset>
      {question}
    </div>
  )
}

const AddButton = ({ disabled, onClick }: { disabled: boolean; onClick: () => void }) => (
  <button type="button" className="k-btn" disabled={disabled} onClick={pressedOnce(onClick)}>
    إضافة
  </button>
)

function CashItemPicker({ active, onAdd }: PickerProps) {
  const { data: meta, error, isLoading } = useRead({ ...branchQueries.cashMeta, enabled: active })
  const [fromId, setFromId] = useState<number | null>(null)
  const [toId, setToId] = useState<number | null>(null)
  const [amount, setAmount] = useState(0)
  const accounts = meta?.accounts ?? []
  // Only what is still offered counts: the fields show nothing else.
  const from = accounts.find(({ id, can_send_from }) => can_send_from && id === fromId)?.id ?? null
  const to = accounts.find(({ id }) => id !== from && id === toId)?.id ?? null
  return (
    <PanelCard title="أموال">
      {!meta && <FailureNote error={error} missing="الصناديق" className="mb-2" />}
      {isLoading && <p className="k-faint">جارٍ تحميل الصناديق…</p>}
      <div className="branch-picker">
        <SelectField
          aria-label="الصندوق المصدر"
          placeholder="من صندوق…"
          disabled={!meta}
          value={from}
          onChange={setFromId}
          options={accountOptions(accounts.filter(({ can_send_from }) => can_send_from))}
        />
        <SelectField
          aria-label="الصندوق المستلم"
          placeholder="إلى صندوق…"
          disabled={!meta}
          value={to}
          onChange={setToId}
          options={accountOptions(accounts.filter(({ id }) => id !== from))}
        />
        <NumberInput label="المبلغ" placeholder="المبلغ" value={amount} onChange={setAmount} />
        <AddButton
          disabled={from === null || to === null || amount === 0}
          onClick={() =>
            from !== null && to !== null && onAdd({ type: 'cash', from_account_id: from, to_account_id: to, amount })
          }
        />
      </div>
    </PanelCard>
  )
}

function StaffItemPicker({ active, onAdd }: PickerProps) {
  const { data: people, error, isLoading } = useRead({ ...branchQueries.people, enabled: active })
  const { data: meta } = useRead({ ...branchesMetaQuery, enabled: active })
  const [employeeId, setEmployeeId] = useState<number | null>(null)
  const [branchId, setBranchId] = useState<number | null>(null)
  const [mode, setMode] = useState<'extra' | 'move'>('extra')
  const person = people?.rows.find(({ id }) => id === employeeId)
  const branch = meta?.scope.branches.find(({ id }) => id === branchId)
  return (
    <PanelCard title="موظفون">
      {!people && <FailureNote error={error} missing="الموظفين" className="mb-2" />}
      {isLoading && <p className="k-faint">جارٍ تحميل الموظفين…</p>}
      <div className="branch-picker">
        <SelectField
          aria-label="الموظف"
          placeholder="الموظف…"
          disabled={!people}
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
          disabled={!meta}
          value={branchId}
          onChange={setBranchId}
          options={(meta?.scope.branches ?? []).map(({ id, name }) => ({ value: id, label: name }))}
        />
        <SelectField aria-label="نوع التعيين" value={mode} onChange={setMode} options={MODES} />
        <AddButton
          disabled={!person || !branch}
          onClick={() =>
            person && branch && onAdd({ type: 'staff', employee_id: person.id, branch_id: branch.id, mode })
          }
        />
      </div>
    </PanelCard>
  )
}
