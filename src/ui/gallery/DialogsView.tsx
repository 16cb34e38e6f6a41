import { Receipt } from 'lucide-react'
import { useRef, useState } from 'react'
import { ChoiceDialog } from '../dialogs/ChoiceDialog'
import { ConfirmDialog } from '../dialogs/ConfirmDialog'
import { FormDialog } from '../dialogs/FormDialog'
import { FormModal } from '../dialogs/FormModal'
import { Popover } from '../dialogs/Popover'
import { FeatureExplainer } from '../FeatureExplainer'
import { CheckField } from '../fields/CheckField'
import { DateField } from '../fields/DateField'
import { LabeledField } from '../fields/LabeledField'
import { NumberInput } from '../fields/NumberInput'
import { SelectField } from '../fields/SelectField'
import { TextField } from '../fields/TextField'

const carriers = [
  { value: 1, label: 'البرق للتوصيل', hint: 'بغداد' },
  { value: 2, label: 'الفرات السريع' },
  { value: 3, label: 'الرافدين', hint: 'كل المحافظات' },
]

type Shown = 'question' | 'choice' | 'form' | 'sheet' | null

export function DialogsView() {
  const [shown, setShown] = useState<Shown>(null)
  const [confirmed, setConfirmed] = useState(0)
  const [saved, setSaved] = useState(0)
  const [busy, setBusy] = useState(false)
  const [popover, setPopover] = useState(false)
  const corner = useRef<HTMLButtonElement>(null)
  const close = () => setShown(null)
  return (
    <main className="flex min-h-0 flex-1 flex-col gap-3">
      <div className="k-toolbar flex-wrap">
        <button type="button" className="k-btn" onClick={() => setShown('question')}>
          سؤال
        </button>
        <button type="button" className="k-btn" onClick={() => setShown('choice')}>
          اختيار
        </button>
        <button type="button" className="k-btn" onClick={() => setShown('form')}>
          نموذج
        </button>
        <button type="button" className="k-btn" onClick={() => setShown('sheet')}>
          نموذج جانبي
        </button>
        <button type="button" className="k-btn" aria-pressed={busy} onClick={() => setBusy(!busy)}>
          مشغول
        </button>
        <output aria-label="مرات التأكيد">{confirmed}</output>
        <output aria-label="آخر مبلغ محفوظ">{saved}</output>
      </div>
      <button
        ref={corner}
        type="button"
        className="k-btn mt-auto self-end"
        aria-expanded={popover}
        onClick={() => setPopover(!popover)}
      >
        لوحة من الزاوية
      </button>
      <Popover open={popover} onClose={() => setPopover(false)} anchor={corner} label="لوحة" align="end" width={300}>
        <div className="h-[400px] p-4">
          <button type="button" className="k-btn" onClick={() => setShown('question')}>
            سؤال من اللوحة
          </button>
        </div>
      </Popover>

      <ConfirmDialog
        open={shown === 'question'}
        title="إلغاء الطلب #48210"
        message="سيُلغى الطلب ويعيد KESTAV المخزون."
        confirmLabel="إلغاء الطلب"
        tone="danger"
        busy={busy}
        onConfirm={() => {
          setConfirmed(confirmed + 1)
          close()
        }}
        onClose={close}
      />
      <ChoiceDialog
        open={shown === 'choice'}
        title="تعيين شركة نقل"
        description="تُطبّق على الطلبات المحددة."
        options={carriers}
        confirmLabel="تعيين"
        busy={busy}
        onConfirm={close}
        onClose={close}
      />
      {shown === 'form' && <ExpenseForm busy={busy} onSave={setSaved} onClose={close} />}
      {shown === 'sheet' && (
        <FormModal title="بيع إلى مورد" placement="right" busy={busy} onClose={close}>
          <p>نموذج بلا حقول يأخذ التركيز بنفسه.</p>
        </FormModal>
      )}
    </main>
  )
}

type ExpenseFormProps = { busy: boolean; onSave: (amount: number) => void; onClose: () => void }
function ExpenseForm({ busy, onSave, onClose }: ExpenseFormProps) {
  const [title, setTitle] = useState('')
  const [amount, setAmount] = useState(0)
  const [date, setDate] = useState('2026-12-24')
  const [account, setAccount] = useState('')
  const [repeats, setRepeats] = useState(false)
  return (
    <FormDialog
      wide
      title="إضافة مصروف"
      icon={Receipt}
      write={{ isPending: busy, error: null }}
      touched={title !== ''}
      problem={title ? null : 'اكتب عنوان المصروف'}
      submitLabel="حفظ المصروف"
      onSubmit={() => {
        onSave(amount)
        onClose()
      }}
      onClose={onClose}
    >
      <TextField label="عنوان المصروف" placeholder="مثال: إيجار المحل لشهر تشرين" value={title} onChange={setTitle} />
      <LabeledField label="المبلغ (د.ع)">
        <NumberInput label="مبلغ المصروف" value={amount} onChange={setAmount} />
      </LabeledField>
      <button type="button" className="k-btn form self-end" onClick={() => setAmount(500)}>
        المبلغ السابق
      </button>
      <LabeledField label="تاريخ المصروف">
        <DateField value={date} onChange={setDate} />
      </LabeledField>
      <LabeledField label="الصرف من">
        <SelectField
          value={account}
          onChange={setAccount}
          placeholder="اختر الحساب"
          options={[{ value: '1', label: 'صندوق الكرادة — فرع الكرادة' }]}
        />
      </LabeledField>
      <div className="k-box k-toolbar full">
        <CheckField label="مصروف متكرر" checked={repeats} onChange={setRepeats} />
        <FeatureExplainer text="يُسجَّل المصروف من جديد في كل موعد حتى تنتهي مراته." />
      </div>
    </FormDialog>
  )
}
