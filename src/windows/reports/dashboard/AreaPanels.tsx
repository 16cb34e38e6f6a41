import { ArrowDownLeft, ArrowUpRight, TrendingDown, TrendingUp } from 'lucide-react'
import type { ReactNode } from 'react'
import type { ReportSection } from '../../../../shared/reports'
import type { DashboardReport } from '../../../api/kestav/reports'
import { formatNumber } from '../../../format'
import { joinClasses } from '../../../ui/classes'
import type { Icon } from '../../../ui/icon'
import { Money } from '../../../ui/Money'
import { SectionPanel } from '../blocks/SectionPanel'
import { isLong } from '../blocks/SummaryCards'
import { ChangeBadge, costTone, gainTone } from '../charts/ChangeBadge'
import { SECTION_ICONS, SECTION_TITLES } from '../reportSections'

type Sections = DashboardReport['sections']
type Area = keyof Sections

const rising = { icon: TrendingUp, tone: 'k-good' }
const falling = { icon: TrendingDown, tone: 'k-bad' }
const incoming = { icon: ArrowDownLeft, tone: 'k-good' }
const outgoing = { icon: ArrowUpRight, tone: 'k-bad' }

type AreaRowProps = { label: string; mark?: { icon: Icon; tone: string }; strong?: boolean; children: ReactNode }

const AreaRow = ({ label, mark, strong, children }: AreaRowProps) => (
  <div className={strong ? 'k-row strong' : 'k-row'}>
    {mark && <mark.icon className={`i ${mark.tone}`} />}
    <span className={strong ? 'k-cut' : 'k-cut k-soft'}>{label}</span>
    {children}
  </div>
)

const MoneyRow = ({
  value,
  tone,
  ...row
}: Omit<AreaRowProps, 'children'> & { value: number | null; tone?: string }) => (
  <AreaRow {...row}>
    <Money exact amount={value} className={row.strong && (value ?? 0) < 0 ? 'k-bad' : tone} />
  </AreaRow>
)

const CountRow = ({ label, value }: { label: string; value: number }) => (
  <AreaRow label={label}>
    <b>{formatNumber(value)}</b>
  </AreaRow>
)

/** The largest few, numbered. */
const RankedList = ({ title, rows }: { title: string; rows: readonly { name: string; amount: number }[] }) =>
  rows.length > 0 && (
    <>
      <h3 className="report-rank-title">{title}</h3>
      <ol className="report-rank">
        {rows.map(({ name, amount }, index) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: the list is a ranking, and names may repeat
          <li key={index} className="k-row">
            <span className="place">{index + 1}</span>
            <span className="k-cut" title={name}>
              {name}
            </span>
            <Money exact amount={amount} />
          </li>
        ))}
      </ol>
    </>
  )

/** What the panel of each area says. */
const AREAS: { [area in Area]: (figures: NonNullable<Sections[area]>) => ReactNode } = {
  sales: ({ gross, net, invoices, average, change_pct }) => (
    <>
      <MoneyRow label="إجمالي المبيعات" value={gross} />
      <MoneyRow label="صافي المبيعات" value={net} />
      <CountRow label="عدد الفواتير" value={invoices} />
      <MoneyRow label="متوسط الفاتورة" value={average} />
      <AreaRow label="التغير عن الفترة السابقة">
        <ChangeBadge pct={change_pct} tone={gainTone(change_pct)} />
      </AreaRow>
    </>
  ),
  profit: ({ revenue, cogs, expenses, net_profit }) => (
    <>
      <MoneyRow label="الإيرادات" mark={rising} value={revenue} />
      <MoneyRow label="تكلفة البضاعة" mark={falling} value={cogs} />
      <MoneyRow label="المصاريف" mark={falling} value={expenses} />
      <MoneyRow label="صافي الربح" strong value={net_profit} />
    </>
  ),
  expenses: ({ total, count, top_category, change_pct }) => (
    <>
      <MoneyRow label="إجمالي المصاريف" value={total} />
      <CountRow label="عدد عمليات الصرف" value={count} />
      <AreaRow label="أكبر تصنيف">
        <b
          className="k-cut k-grow text-end"
          title={top_category ? `${top_category.label} · ${formatNumber(top_category.amount)}` : undefined}
        >
          {top_category ? (
            <>
              {top_category.label} · <bdi dir="ltr">{formatNumber(top_category.amount)}</bdi>
            </>
          ) : (
            '—'
          )}
        </b>
      </AreaRow>
      <AreaRow label="التغير">
        <ChangeBadge pct={change_pct} tone={costTone(change_pct)} />
      </AreaRow>
    </>
  ),
  cash: ({ cash_in, cash_out, balance, transfers }) => (
    <>
      <MoneyRow label="إجمالي المقبوضات" mark={incoming} value={cash_in} />
      <MoneyRow label="إجمالي المدفوعات" mark={outgoing} value={cash_out} />
      <MoneyRow label="الأرصدة في نهاية الفترة" value={balance} />
      <MoneyRow label="التحويلات بين الحسابات" value={transfers} />
    </>
  ),
  customers: ({ credit_sales, collections, receivables, top_debtors }) => (
    <>
      <MoneyRow label="المبيعات الآجلة" value={credit_sales} />
      <MoneyRow label="إجمالي التحصيلات" value={collections} />
      <MoneyRow label="ديون العملاء" value={receivables} tone="k-bad" />
      <RankedList title="أكبر العملاء مديونية" rows={top_debtors} />
    </>
  ),
  purchases: ({ total, supplier_payments, supplier_debts, top_suppliers }) => (
    <>
      <MoneyRow label="إجمالي المشتريات" value={total} />
      <MoneyRow label="دفعات الموردين" value={supplier_payments} />
      <MoneyRow label="ديون الموردين" value={supplier_debts} tone="k-bad" />
      <RankedList title="أكثر الموردين تعاملاً" rows={top_suppliers} />
    </>
  ),
  inventory: ({ quantity, value, low_stock, stagnant, best_seller }) => (
    <>
      <CountRow label="الكمية الحالية" value={quantity} />
      <MoneyRow label="قيمة المخزون" value={value} />
      <CountRow label="المنتجات الناقصة" value={low_stock} />
      <CountRow label="المنتجات الراكدة (30+ يوم)" value={stagnant} />
      <AreaRow label="الأكثر مبيعاً">
        <b className="k-cut k-grow text-end" title={best_seller?.name}>
          {best_seller?.name ?? '—'}
        </b>
      </AreaRow>
    </>
  ),
  invoices: ({ paid, partial, credit, cancelled, returned }) => (
    <>
      <CountRow label="المدفوعة" value={paid} />
      <CountRow label="الجزئية" value={partial} />
      <CountRow label="الآجلة" value={credit} />
      <CountRow label="الملغاة" value={cancelled} />
      <CountRow label="المرتجعة" value={returned} />
    </>
  ),
  employees: ({ top }) => (
    <table
      className={joinClasses(
        'report-sellers',
        top.some(({ sales, collections }) => isLong(sales) || isLong(collections)) && 'long',
      )}
    >
      <thead>
        <tr>
          <th>الموظف</th>
          <th>المبيعات</th>
          <th>التحصيلات</th>
        </tr>
      </thead>
      <tbody>
        {top.map(({ employee_id, name, sales, collections }) => (
          <tr key={employee_id ?? name}>
            <td className="k-cut" title={name}>
              {name}
            </td>
            <td>
              <Money exact amount={sales} />
            </td>
            <td>
              <Money exact amount={collections} />
            </td>
          </tr>
        ))}
        {top.length === 0 && (
          <tr>
            <td colSpan={3}>لا توجد مبيعات في هذه الفترة</td>
          </tr>
        )}
      </tbody>
    </table>
  ),
  cashflow: ({ inflow, outflow, net }) => (
    <>
      <MoneyRow label="إجمالي الدخل الفعلي" mark={incoming} value={inflow} />
      <MoneyRow label="إجمالي الخرج الفعلي" mark={outgoing} value={outflow} />
      <MoneyRow label="صافي التدفق النقدي" strong value={net} />
    </>
  ),
}

type AreaPanelsProps = { sections: Sections; onOpen: (section: ReportSection) => void }

/** A summary of each area that the user may see. */
export const AreaPanels = ({ sections, onOpen }: AreaPanelsProps) => (
  <div className="k-four">
    {(Object.keys(AREAS) as Area[]).map((area) => (
      <AreaPanel key={area} area={area} figures={sections[area]} onOpen={onOpen} />
    ))}
  </div>
)

type AreaPanelProps<Name extends Area> = Pick<AreaPanelsProps, 'onOpen'> & { area: Name; figures: Sections[Name] }

function AreaPanel<Name extends Area>({ area, figures, onOpen }: AreaPanelProps<Name>) {
  const show: (figures: NonNullable<Sections[Name]>) => ReactNode = AREAS[area]
  return (
    figures && (
      <SectionPanel title={SECTION_TITLES[area]} icon={SECTION_ICONS[area]} onOpen={() => onOpen(area)}>
        <div className="rows">{show(figures)}</div>
      </SectionPanel>
    )
  )
}
