import { ArrowDown, ArrowUp, SlidersHorizontal } from 'lucide-react'
import { type ReactNode, useId, useState } from 'react'
import { announceSavedForm } from '../../api/request'
import { canRunQuickAction, QUICK_ACTION_LABELS } from '../../navigation/quickActions'
import { usePermittedWindows } from '../../navigation/windowAccess'
import { WindowRegistry } from '../../navigation/windowRegistry'
import {
  defaultWorkspacePreferences,
  HOME_SECTION_TITLES,
  HOME_SECTIONS,
  QUICK_ACTIONS,
  swapWithNeighbour,
  type WorkspacePreferences,
} from '../../navigation/workspacePreferences'
import { WorkspaceStore } from '../../navigation/workspaceStore'
import { toast } from '../../state/toasts'
import { ConfirmDialog } from '../../ui/dialogs/ConfirmDialog'
import { FormModal } from '../../ui/dialogs/FormModal'
import { useDiscardQuestion } from '../../ui/dialogs/useDiscardQuestion'
import { CheckField } from '../../ui/fields/CheckField'
import { LabeledField } from '../../ui/fields/LabeledField'
import { SegmentedChoice } from '../../ui/fields/SegmentedChoice'
import { SelectField } from '../../ui/fields/SelectField'
import { IconButton } from '../../ui/IconButton'

const without = <Item,>(list: readonly Item[], item: Item) => list.filter((other) => other !== item)
/** The chosen ones as the user ordered them, then the rest. */
const withRest = <Item,>(chosen: readonly Item[], all: readonly Item[]) => [...new Set([...chosen, ...all])]

/** How the user likes his home. Nothing is kept until he saves. */
export function WorkspaceCustomizeDialog({ onClose }: { onClose: () => void }) {
  const [saved] = useState(() => WorkspaceStore.getState().prefs)
  const [prefs, setPrefs] = useState(saved)
  const { close, question } = useDiscardQuestion(JSON.stringify(prefs) !== JSON.stringify(saved), onClose)
  const [resetting, setResetting] = useState(false)
  const windows = usePermittedWindows()
  const change = (part: Partial<WorkspacePreferences>) => setPrefs((now) => ({ ...now, ...part }))
  const { compact, visible, actions, home, remember, suggestions } = prefs
  const sections = withRest(prefs.order, HOME_SECTIONS)
  const offered = withRest(actions, QUICK_ACTIONS).filter(canRunQuickAction)
  // An action that the user may no longer run keeps its place, and isn't counted.
  const chosen = offered.filter((action) => actions.includes(action))

  function save() {
    if (!WorkspaceStore.getState().configure(prefs)) {
      toast.error('تعذر حفظ التخصيص على هذا الجهاز؛ لم تتغير إعداداتك')
      return
    }
    toast.success('تم حفظ مساحة العمل')
    const dialog = document.activeElement?.closest('[role="dialog"]')
    if (dialog) announceSavedForm(dialog)
    onClose()
  }

  return (
    <FormModal
      title="تخصيص مساحة العمل"
      icon={SlidersHorizontal}
      wide
      className="home-customize"
      closeLabel="إغلاق التخصيص"
      firstFocus="close"
      busy={false}
      onClose={close}
      footer={
        <>
          <button type="button" className="k-btn quiet reset" onClick={() => setResetting(true)}>
            استعادة التصميم الافتراضي
          </button>
          <button type="button" className="k-btn" onClick={close}>
            إلغاء
          </button>
          <button type="button" className="k-btn primary" onClick={save}>
            حفظ التخصيص
          </button>
        </>
      }
    >
      <Group title="البطاقات والأقسام" hint="الترتيب داخل كل صف يحافظ على تناسق التصميم.">
        {sections.map((section, index) => (
          <OrderedRow
            key={section}
            label={HOME_SECTION_TITLES[section]}
            checked={visible.includes(section)}
            onCheck={(checked) => change({ visible: checked ? [...visible, section] : without(visible, section) })}
            isFirst={index === 0}
            isLast={index === sections.length - 1}
            onMove={(offset) => change({ order: swapWithNeighbour(sections, section, offset) })}
          />
        ))}
      </Group>
      <Group title="اختصارات الوصول السريع">
        {offered.map((action) => {
          const place = chosen.indexOf(action)
          return (
            <OrderedRow
              key={action}
              label={QUICK_ACTION_LABELS[action]}
              checked={place >= 0}
              onCheck={(checked) => change({ actions: checked ? [...actions, action] : without(actions, action) })}
              isFirst={place <= 0}
              isLast={place < 0 || place === chosen.length - 1}
              onMove={(offset) => {
                const neighbour = chosen[place + offset] ?? action
                const distance = actions.indexOf(neighbour) - actions.indexOf(action)
                change({ actions: swapWithNeighbour(actions, action, distance) })
              }}
            />
          )
        })}
      </Group>
      <Group title="حجم الواجهة">
        <SegmentedChoice
          label="حجم الواجهة"
          options={[
            { value: 'comfortable', label: 'مريح' },
            { value: 'compact', label: 'مضغوط' },
          ]}
          value={compact ? 'compact' : 'comfortable'}
          onChange={(size) => change({ compact: size === 'compact' })}
        />
      </Group>
      <Group title="عند فتح التطبيق">
        <LabeledField label="الصفحة الافتراضية">
          <SelectField
            value={home}
            options={[
              { value: 'workspace', label: 'مساحة العمل' },
              ...windows.map((id) => ({ value: id, label: WindowRegistry[id].title })),
            ]}
            onChange={(start) => change({ home: start })}
          />
        </LabeledField>
        <CheckField
          label="تذكّر آخر الأعمال والجلسة"
          checked={remember}
          onChange={(checked) => change({ remember: checked })}
        />
        <CheckField
          label="اقتراح اختصارات من الاستخدام المحلي"
          checked={suggestions}
          onChange={(checked) => change({ suggestions: checked })}
        />
      </Group>
      <ConfirmDialog
        open={resetting}
        title="استعادة التصميم الافتراضي"
        message="سيُعاد ترتيب بطاقات الرئيسية واختصاراتها. تبقى بيانات العمل محفوظة."
        confirmLabel="استعادة"
        busy={false}
        onClose={() => setResetting(false)}
        onConfirm={() => {
          setPrefs(defaultWorkspacePreferences())
          setResetting(false)
        }}
      />
      {question}
    </FormModal>
  )
}

function Group({ title, hint, children }: { title: string; hint?: string; children: ReactNode }) {
  const titleId = useId()
  return (
    <section className="group" aria-labelledby={titleId}>
      <h3 id={titleId}>{title}</h3>
      {hint && <p>{hint}</p>}
      {children}
    </section>
  )
}

type OrderedRowProps = {
  label: string
  checked: boolean
  onCheck: (checked: boolean) => void
  isFirst: boolean
  isLast: boolean
  onMove: (offset: number) => void
}

const OrderedRow = ({ label, checked, onCheck, isFirst, isLast, onMove }: OrderedRowProps) => (
  <div className="row">
    <CheckField label={label} checked={checked} onChange={onCheck} />
    <IconButton size="small" label={`تقديم ${label}`} disabled={isFirst} onClick={() => onMove(-1)}>
      <ArrowUp className="i s" />
    </IconButton>
    <IconButton size="small" label={`تأخير ${label}`} disabled={isLast} onClick={() => onMove(1)}>
      <ArrowDown className="i s" />
    </IconButton>
  </div>
)
