import {
  Bell,
  Boxes,
  CircleAlert,
  CircleCheck,
  Info,
  PackageOpen,
  Printer,
  ScanBarcode,
  TriangleAlert,
} from 'lucide-react'
import { type ReactNode, useState } from 'react'
import { AnimatedNumber } from '../AnimatedNumber'
import { BusyButton } from '../BusyButton'
import { DetailRow } from '../DetailRow'
import { FeatureExplainer } from '../FeatureExplainer'
import { DateField } from '../fields/DateField'
import { FigureInput } from '../fields/FigureInput'
import { LabeledField } from '../fields/LabeledField'
import { NumberInput } from '../fields/NumberInput'
import { SearchField } from '../fields/SearchField'
import { SearchSelect } from '../fields/SearchSelect'
import { SegmentedChoice } from '../fields/SegmentedChoice'
import { SelectField } from '../fields/SelectField'
import { useSelection } from '../fields/selection'
import { IconButton } from '../IconButton'
import { DataTable } from '../lists/DataTable'
import { TableCheckbox } from '../lists/TableCheckbox'
import type { TableColumn } from '../lists/tableColumn'
import { Money } from '../Money'
import { PanelCard } from '../PanelCard'
import { PillButton } from '../PillButton'
import { SettlementBadge } from '../SettlementBadge'
import { StatCard } from '../StatCard'
import { StatusPill } from '../StatusPill'
import { PILL_TONES } from '../tones'

export function StatesView() {
  return (
    <main className="flex min-h-0 flex-1 flex-col gap-3 overflow-auto p-px">
      <div className="grid flex-none grid-cols-[repeat(auto-fit,minmax(330px,1fr))] items-start gap-3">
        <Buttons />
        <Fields />
        <ReadOuts />
      </div>
      <Cards />
      <Tables />
    </main>
  )
}

const Line = ({ name, children }: { name: string; children: ReactNode }) => (
  <div className="k-toolbar min-h-[46px] flex-wrap">
    <span className="k-faint w-[58px] text-xs">{name}</span>
    {children}
  </div>
)

function Buttons() {
  const [payment, setPayment] = useState('cash')
  const [ticked, setTicked] = useState(false)
  return (
    <PanelCard title="الأزرار">
      <Line name="عادي">
        <button type="button" className="k-btn primary">
          حفظ
        </button>
        <button type="button" className="k-btn">
          طباعة
        </button>
        <button type="button" className="k-btn quiet">
          تفريغ
        </button>
        <button type="button" className="k-btn danger">
          حذف
        </button>
        <button type="button" className="k-btn danger-quiet">
          إلغاء
        </button>
      </Line>
      <Line name="تركيز">
        <button type="button" className="k-btn primary is-focus">
          حفظ
        </button>
        <button type="button" className="k-btn is-focus">
          طباعة
        </button>
        <IconButton label="الإشعارات" className="is-focus">
          <Bell className="i" />
        </IconButton>
        <IconButton label="طباعة سريعة" size="small">
          <Printer className="i s" />
        </IconButton>
        <IconButton label="إغلاق" tone="danger">
          <CircleAlert className="i" />
        </IconButton>
      </Line>
      <Line name="مشغول">
        <BusyButton busy className="k-btn primary">
          حفظ
        </BusyButton>
        <BusyButton busy busyLabel="جارٍ الحفظ…" className="k-btn">
          حفظ
        </BusyButton>
      </Line>
      <Line name="معطّل">
        {['primary', '', 'danger'].map((look) => (
          <button key={look} type="button" className={`k-btn ${look}`} disabled>
            حفظ
          </button>
        ))}
      </Line>
      <Line name="محدد">
        <button type="button" className="k-btn" aria-pressed="true">
          <ScanBarcode className="i" />
          مسح للتحديد
        </button>
        <SegmentedChoice
          label="طريقة الدفع"
          value={payment}
          onChange={setPayment}
          options={[
            { value: 'cash', label: 'نقد' },
            { value: 'debt', label: 'أجل' },
            { value: 'bank', label: 'مصرف', disabled: true },
          ]}
        />
      </Line>
      <Line name="اختيار">
        <TableCheckbox label="اختيار" checked={ticked} onChange={setTicked} />
        <TableCheckbox label="مختار" checked onChange={() => {}} />
        <TableCheckbox label="مختار جزئياً" checked={false} indeterminate onChange={() => {}} />
        <FeatureExplainer text="المصاريف المجدولة لا تُخصم من الحساب قبل موعدها." />
      </Line>
    </PanelCard>
  )
}

const cities = ['بغداد', 'البصرة', 'نينوى', 'أربيل', 'النجف', 'كربلاء', 'ذي قار', 'بابل', 'كركوك', 'السليمانية']
const cityOptions = cities.map((city) => ({ value: city, label: city }))

function Fields() {
  const [name, setName] = useState('شركة دجلة للأجهزة')
  const [phone, setPhone] = useState('0770123456')
  const [amount, setAmount] = useState(1_500_000)
  const [city, setCity] = useState('')
  const [date, setDate] = useState('2026-12-24')
  const [search, setSearch] = useState('زهراء')
  return (
    <PanelCard title="الحقول">
      <div className="grid gap-3 pb-2">
        <LabeledField label="الاسم" required>
          <input className="k-input" value={name} onChange={(event) => setName(event.target.value)} />
        </LabeledField>
        <LabeledField label="رقم الهاتف" error={phone.length === 11 ? null : 'رقم الهاتف يجب أن يكون 11 رقم'}>
          <FigureInput value={phone} onChange={setPhone} aria-invalid={phone.length !== 11} />
        </LabeledField>
        <LabeledField label="المبلغ (د.ع)" hint="أرقام صحيحة فقط">
          <NumberInput label="المبلغ" value={amount} onChange={setAmount} />
        </LabeledField>
        <LabeledField label="معطّل">
          <input className="k-input" disabled defaultValue="للقراءة فقط" />
        </LabeledField>
        <LabeledField label="المحافظة">
          <SelectField value={city} onChange={setCity} options={cityOptions} placeholder="كل المحافظات" />
        </LabeledField>
        <LabeledField label="التاريخ">
          <DateField value={date} onChange={setDate} />
        </LabeledField>
        <div className="k-toolbar flex-wrap">
          <SearchField value={search} onChange={setSearch} placeholder="بحث باسم العميل" busy />
          <SearchSelect label="الفرع" value={city || 'بغداد'} options={cityOptions} onChange={setCity} />
        </div>
      </div>
    </PanelCard>
  )
}

const notes = [
  { tone: 'azure', icon: Info, text: 'فلتر الموظف يطبّق على المبيعات والفواتير.' },
  { tone: 'success', icon: CircleCheck, text: 'تم حفظ الملف' },
  { tone: 'warning', icon: TriangleAlert, text: 'المبلغ أكبر من المستحق للمورد.' },
  { tone: 'danger', icon: CircleAlert, text: 'تعذّر الاتصال بـ KESTAV.' },
]
const toneWords = ['تم الطلب', 'معبأة', 'جاري شحن', 'تم التوصيل', 'راجع', '—']

const ReadOuts = () => (
  <div className="grid gap-3">
    <PanelCard title="الحالات والأرقام">
      <div className="k-toolbar flex-wrap pb-2">
        {PILL_TONES.map((tone, index) => (
          <StatusPill key={tone} tone={tone} label={toneWords[index] ?? tone} />
        ))}
        <SettlementBadge executed={false} />
        <SettlementBadge executed partial />
        <SettlementBadge executed />
        <span className="k-count">12</span>
        <span className="k-key">Ctrl+K</span>
      </div>
      <DetailRow label="الإجمالي" value={<Money amount={1_275_000} />} />
      <DetailRow
        label="شركة النقل"
        value={
          <>
            البرق للتوصيل
            <PillButton label="تغيير" onClick={() => {}} />
          </>
        }
      />
    </PanelCard>
    <PanelCard title="رسائل" icon={Info}>
      <div className="grid gap-2 pb-2">
        {notes.map(({ tone, icon: NoteIcon, text }) => (
          <div key={tone} className="k-note" data-tone={tone}>
            <NoteIcon className="i" />
            <span>{text}</span>
          </div>
        ))}
      </div>
    </PanelCard>
  </div>
)

function Cards() {
  const [total, setTotal] = useState(1248)
  return (
    <div className="grid flex-none grid-cols-[repeat(auto-fit,minmax(190px,1fr))] gap-3">
      <StatCard
        label="كل المنتجات"
        value={<AnimatedNumber value={total} />}
        unit="منتج"
        icon={Boxes}
        tone="violet"
        active
        onClick={() => setTotal(total + 1000)}
      />
      <StatCard label="متوفر" value="1,129" unit="منتج" icon={CircleCheck} tone="success" onClick={() => {}} />
      <StatCard label="منخفض" value="7" unit="منتج" icon={TriangleAlert} tone="warning" />
      <StatCard label="نافد" value="" icon={PackageOpen} tone="danger" loading />
      <StatCard label="بلا قسم" value="0" icon={PackageOpen} tone="neutral" />
    </div>
  )
}

type Sample = { id: number; name: string; amount: number }
const samples: Sample[] = ['عادي', 'محدد', 'معروض في التفاصيل', 'مؤشر لوحة المفاتيح'].map((name, index) => ({
  id: index + 1,
  name,
  amount: 42_500 * (index + 1),
}))
const columns: TableColumn<Sample>[] = [
  { id: 'name', header: 'صف الجدول', cell: ({ name }) => name },
  { id: 'amount', header: 'المبلغ', width: '120px', cell: ({ amount }) => <Money amount={amount} /> },
]

function Tables() {
  const selection = useSelection<number>()
  const shared = { columns, loading: false, fetching: false, onRetry: () => {}, emptyTitle: 'لا توجد طلبات مطابقة' }
  return (
    <div className="grid flex-none auto-rows-[270px] grid-cols-[repeat(auto-fit,minmax(310px,1fr))] gap-3">
      <DataTable {...shared} compact label="جدول بصفوف" rows={samples} selection={selection} activeId={3} fetching />
      <DataTable {...shared} compact label="جدول قيد التحميل" rows={undefined} loading />
      <DataTable {...shared} label="جدول فارغ" rows={[]} emptyHint="جرّب تعديل البحث أو مسح التصفية." />
      <DataTable {...shared} label="جدول متعذر" rows={undefined} error="لا يوجد اتصال بـ KESTAV." />
    </div>
  )
}
