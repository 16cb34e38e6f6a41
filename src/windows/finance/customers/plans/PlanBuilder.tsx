import { useQueryClient } from '@tanstack/react-query'
import { useState } from 'react'
import { baghdadToday } from '../../../../../shared/baghdadTime'
import { customers, type InstalmentPlan, type InstalmentPlanRequest } from '../../../../api/kestav/customers'
import { formatNumber } from '../../../../format'
import { DateField } from '../../../../ui/fields/DateField'
import { LabeledField } from '../../../../ui/fields/LabeledField'
import { NumberInput } from '../../../../ui/fields/NumberInput'
import { SelectField } from '../../../../ui/fields/SelectField'
import { TextField } from '../../../../ui/fields/TextField'
import { useFreshDates } from '../../../../ui/fields/useFreshDates'
import { generateInstalmentSchedule } from '../../instalmentSchedule'
import { Figures } from '../Figures'
import { afterCommand, planKey } from '../queries'
import { useCustomerCommand } from '../useCustomerCommand'
import { CollectedVouchers } from './CollectedVouchers'
import { PlanDialog } from './PlanDialog'
import { PlanPreview } from './PlanPreview'
import {
  freeAmount,
  isPlanReady,
  LARGEST_DEBT,
  MOST_INSTALMENTS,
  type PlanFields,
  type PlanSource,
  type PlanTarget,
  REASON_LENGTH,
} from './planSource'
import { shortReason } from './scheduleRows'

const WORDS = {
  debt: { title: 'تسجيل دين افتتاحي', save: 'تسجيل الدين وترحيله' },
  invoice: { title: 'إنشاء جدول أقساط', save: 'حفظ تقسيم الأقساط' },
  plan: { title: 'تقسيم الأقساط المتاحة', save: 'حفظ تقسيم الأقساط' },
}
const EXPLAIN_DEBT =
  'سجل المبلغ المتبقي من دين سابق خارج فواتير KESTAV بعد مراجعة الأرصدة الافتتاحية. يرحّل إلى الذمم مقابل تسوية الافتتاحي بتاريخ التسجيل، وتبقى حركة الصندوق والأرباح والمخزون كما هي. أدخل مرجعاً فريداً لهذا العميل ووصف المصدر؛ لا تسجل دين فاتورة موجودة أو مبلغاً مسدداً. يلزم صلاحية إعدادات الحسابات. العدد 1 يجعل الدين مستحقاً بدفعة واحدة. يظهر بعدها في كشف العميل والتحصيل والأقساط والتقارير، وتوثق العملية والموظف.'
const EXPLAIN_DIVISION =
  'الجدولة تنظم استحقاق دين موجود ولا تنشئ بيعاً أو قبضاً جديداً. يُحفظ التحصيل السابق بصف ملخص بتاريخ الفاتورة وتبقى الدفعات الأصلية وتواريخها محفوظة؛ هذا التاريخ ليس استحقاقاً جديداً. سندات الحسابات تُربط تلقائياً بحصتها من هذه الفاتورة، وعكس السند الأصلي يعكس الحصة نفسها حتى بعد تغيير عدد الأقساط. السند المعكوس سابقاً يبقى ضمن التاريخ، وقد يكون صافي التحصيل صفراً. عند اختلاف المصادر تتوقف الجدولة للمراجعة. الرصيد القديم غير المفصل يبقى موضحاً دون اختراع وسيلة دفع. يُقسّم المتبقي فقط، والعدد يخص الأقساط الجديدة. الأقساط المرتبطة بدفعات تبقى بهويتها حتى بعد العكس. الشهري يحافظ على يوم الاستحقاق ويستعمل آخر يوم بالشهر الأقصر. السبب والجدول قبل وبعد محفوظان.'

function subtitleOf(customerId: number, target: PlanTarget): string {
  if (target.kind === 'debt') return `عميل #${customerId} · ذمم مقابل رصيد افتتاحي · معاينة قبل الحفظ`
  return `${target.kind === 'invoice' ? 'فاتورة' : 'خطة'} #${target.id} · معاينة قبل الحفظ`
}

function send(customerId: number, target: PlanTarget, body: InstalmentPlanRequest, key: string) {
  if (target.kind === 'debt') return customers.createDebt(customerId, body, key)
  return customers.buildPlan(customerId, target.id, target.kind === 'invoice', body, key)
}

const planRequest = (
  { revision }: PlanSource,
  { kind }: PlanTarget,
  { count, first, interval, reason, amount, reference }: PlanFields,
): InstalmentPlanRequest => ({
  revision,
  count,
  first_due_date: first,
  interval,
  reason,
  ...(kind === 'debt' && { amount, source_type: 'opening' as const, source_reference: reference }),
})

type PlanBuilderProps = {
  customerId: number
  target: PlanTarget
  source: PlanSource
  isReloading: boolean
  onReload: () => void
  onClose: () => void
  onSaved: (plan: InstalmentPlan) => void
}

/** Divides a debt into equal instalments. The server makes them; the preview shows what they will be. */
export function PlanBuilder({ customerId, target, onClose, onSaved, ...props }: PlanBuilderProps) {
  const { source: latest, ...reloading } = props
  const client = useQueryClient()
  const save = useCustomerCommand<{ request: InstalmentPlanRequest; source: PlanSource }, InstalmentPlan>({
    send: ({ key, body }) => send(customerId, target, body.request, key),
    success: () =>
      isDebt ? 'تم تسجيل الدين وربطه بالذمم والرصيد الافتتاحي' : 'تم حفظ جدول الأقساط دون تغيير الدين أو النقد',
    onSaved: (plan) => {
      client.setQueryData(planKey(customerId, plan.id), plan)
      onSaved(plan)
    },
    refreshes: afterCommand('finance', 'reports', 'orders'),
  })
  // While it is open how the last attempt ended, the latest source may already show what it has done.
  const source = save.open?.body.source ?? latest
  const [initial, setInitial] = useState((): PlanFields => {
    return { count: 3, first: baghdadToday(), interval: 'monthly', reason: '', amount: 0, reference: '' }
  })
  const [fields, setFields] = useState(initial)
  useFreshDates(setFields, ['first'], !save.locked)
  useFreshDates(setInitial, ['first'], !save.locked)
  const change = (edit: Partial<PlanFields>) => setFields((now) => ({ ...now, ...edit }))
  const isDebt = target.kind === 'debt'
  const { count, first, interval, amount } = fields
  const free = freeAmount(source, isDebt, amount)
  const preview = generateInstalmentSchedule(free, count, first, interval)
  const isTooMany = preview.length === 0 || source.fixed.length + preview.length > MOST_INSTALMENTS
  return (
    <PlanDialog
      title={WORDS[target.kind].title}
      subtitle={subtitleOf(customerId, target)}
      explainer={{ label: 'شرح تقسيم الأقساط', text: isDebt ? EXPLAIN_DEBT : EXPLAIN_DIVISION }}
      closeLabel="إغلاق تقسيم الأقساط"
      save={save}
      isChanged={JSON.stringify(fields) !== JSON.stringify(initial)}
      isReady={isPlanReady(source, target, fields, preview)}
      saveLabel={WORDS[target.kind].save}
      reloadLabel="تحميل أحدث مصدر"
      questions={{
        reload: { message: 'تحميل المصدر الأحدث يلغي تقسيمك غير المحفوظ.', confirmLabel: 'تحميل المصدر' },
        close: { message: 'إغلاق النافذة يلغي التقسيم غير المحفوظ.', confirmLabel: 'إغلاق دون حفظ' },
      }}
      {...reloading}
      onSubmit={() => save.submit(() => ({ request: planRequest(source, target, fields), source }))}
      onClose={onClose}
    >
      {({ isBusy, before }) => (
        <>
          <Figures
            className="full"
            figures={[
              { label: 'أصل الدين', amount: isDebt ? amount : source.total },
              { label: 'المدفوع المحفوظ', amount: source.paid },
              { label: 'المبلغ القابل للتقسيم', amount: free },
            ]}
          />
          {source.vouchers.length > 0 && (
            <CollectedVouchers vouchers={source.vouchers} disabled={isBusy} before={before} onClose={onClose} />
          )}
          {source.blocked ? (
            <p className="k-note full" data-tone="warning" role="alert">
              {source.blocked}
            </p>
          ) : (
            <>
              {isDebt && <DebtFields {...{ fields, change, isBusy }} />}
              <DivisionFields {...{ fields, change, isBusy, target }} />
              <p className="k-soft full text-xs">
                {source.isHistorical && 'صف التحصيل السابق ملخص محفوظ بتاريخ الفاتورة؛ ليس قبضاً أو استحقاقاً جديداً. '}
                {`${source.fixed.length} قسط محفوظ مرتبط بدفعات · ${preview.length} قسط متاح · الإجمالي ${source.fixed.length + preview.length} قسط`}
              </p>
              {isTooMany && (
                <p className="k-note full" data-tone="warning" role="alert">
                  راجع العدد والتاريخ؛ كل قسط لا يقل عن دينار واحد، والجدول كله حتى 240 قسطاً.
                </p>
              )}
              {isDebt && amount > LARGEST_DEBT && (
                <p className="k-note full" data-tone="warning" role="alert">
                  المبلغ يتجاوز الحد: {formatNumber(LARGEST_DEBT)} دينار.
                </p>
              )}
              <PlanPreview source={source} planned={preview} />
            </>
          )}
        </>
      )}
    </PlanDialog>
  )
}

type FieldsProps = { fields: PlanFields; change: (edit: Partial<PlanFields>) => void; isBusy: boolean }

const DebtFields = ({ fields, change, isBusy }: FieldsProps) => (
  <>
    <p className="k-note full">
      <span>
        <b>دين سابق خارج فواتير KESTAV · رصيد افتتاحي</b>
        <br />
        يُرحّل بتاريخ التسجيل. راجع المصدر قبل الحفظ.
      </span>
    </p>
    <LabeledField label="المبلغ المتبقي بالدينار" required>
      <NumberInput
        label="المبلغ المتبقي بالدينار"
        disabled={isBusy}
        value={fields.amount}
        onChange={(amount) => change({ amount })}
      />
    </LabeledField>
    <TextField
      label="مرجع المصدر"
      required
      placeholder="رقم كشف أو مستند خارجي"
      maxLength={80}
      disabled={isBusy}
      value={fields.reference}
      onChange={(reference) => change({ reference })}
    />
  </>
)

const INTERVALS = [
  { value: 'monthly', label: 'شهري' },
  { value: 'weekly', label: 'أسبوعي' },
] as const

const DivisionFields = ({ fields, change, isBusy, target }: FieldsProps & { target: PlanTarget }) => (
  <>
    <LabeledField label="عدد الأقساط المتاحة">
      <NumberInput
        label="عدد الأقساط المتاحة"
        maxLength={3}
        disabled={isBusy}
        value={fields.count}
        onChange={(count) => change({ count })}
      />
    </LabeledField>
    <LabeledField label="أول استحقاق جديد">
      <DateField disabled={isBusy} value={fields.first} onChange={(first) => change({ first })} />
    </LabeledField>
    <LabeledField label="تكرار الاستحقاق">
      <SelectField
        disabled={isBusy}
        value={fields.interval}
        options={INTERVALS}
        onChange={(interval) => change({ interval })}
      />
    </LabeledField>
    <TextField
      {...(target.kind === 'debt'
        ? { label: 'وصف الدين', placeholder: 'منشأ الدين المتبقي' }
        : { label: 'سبب الجدولة', placeholder: 'سبب التقسيم' })}
      required
      maxLength={REASON_LENGTH[target.kind]}
      disabled={isBusy}
      error={shortReason(fields.reason)}
      value={fields.reason}
      onChange={(reason) => change({ reason })}
    />
  </>
)
