import { useMutation } from '@tanstack/react-query'
import { useState } from 'react'
import { type EmployeeDetails, type HrLookups, hr } from '../../../api/kestav/hr'
import { DetailRow } from '../../../ui/DetailRow'
import { bytesOfBase64, downloadFile } from '../../../ui/downloadFile'
import { formatMoney } from '../../../ui/formatMoney'
import { Money } from '../../../ui/Money'
import { Sentence } from '../../../ui/Sentence'
import { wordLabel } from '../../../ui/wordLabel'
import { FailureNote } from '../../../ui/writes/FailureNote'
import {
  accessScopeDescriptor,
  adjustmentDescriptor,
  assetsFor,
  assignAssetDescriptor,
  documentDescriptor,
  employmentStateDescriptor,
  linkAccountDescriptor,
  privateDataDescriptor,
  returnAssetDescriptor,
  terminateDescriptor,
} from '../actions/fileActions'
import type { HrActionDescriptor, OpenHrAction } from '../actions/hrAction'
import { GenderLabels, type HrRights } from '../hrWords'
import { HrReportExportDialog } from '../records/HrReportExportDialog'
import { FileSection } from './FileSection'

type EmployeeRecordsSectionProps = {
  details: EmployeeDetails
  lookups: HrLookups
  may: HrRights
  onAction: OpenHrAction
}

/** What only some may see or change of an employee: private data, documents, property in keeping, login, end of service. */
export function EmployeeRecordsSection({ details, lookups, may, onAction }: EmployeeRecordsSectionProps) {
  const { person } = details
  const employed = person.status !== 'terminated'
  const { employee_id } = person
  const button = (
    label: string,
    descriptor: HrActionDescriptor,
    more: { disabled?: boolean; danger?: boolean } = {},
  ) => (
    <button
      type="button"
      className={more.danger ? 'k-btn sm danger-quiet' : 'k-btn sm'}
      disabled={more.disabled}
      onClick={() => onAction(descriptor)}
    >
      {label}
    </button>
  )
  const privateData =
    may('hr.employees.edit') && may('hr.resources.manage') ? privateDataDescriptor(details, may) : null
  return (
    <>
      {details.offboarding && <EndOfService details={details} offboarding={details.offboarding} may={may} />}
      <PrivateData info={details.private_info} />
      <div className="mt-3 flex flex-wrap gap-2">
        {privateData && button('تعديل البيانات الخاصة', privateData)}
        {may('hr.employees.state') && employed && button('تغيير الحالة', employmentStateDescriptor(person, may))}
        {may('hr.resources.manage') && (
          <>
            {button('إضافة مستند', documentDescriptor(person))}
            {button('تسليم عهدة', assignAssetDescriptor(person, lookups), {
              disabled: assetsFor(person, lookups).length === 0,
            })}
            {may('manage_employees') && button('ربط حساب دخول', linkAccountDescriptor(person, lookups))}
          </>
        )}
      </div>
      {details.documents.length > 0 && <Documents documents={details.documents} />}
      {employee_id && may('manage_employees') && may('hr.settings.manage') && (
        <div className="mt-3">
          {button('نطاق الصلاحيات', accessScopeDescriptor({ ...person, employee_id }, lookups))}
        </div>
      )}
      {details.assets.length > 0 && (
        <FileSection title="عُهد الموظف">
          {details.assets.map((asset) => (
            <DetailRow
              key={asset.id}
              label={
                <>
                  <b className="text-ink">{asset.name}</b>
                  <small className="block">
                    <span className="k-ltr">{asset.code}</span> · {asset.returned_at ? 'مُرجعة' : 'بعهدة الموظف'}
                  </small>
                </>
              }
              value={
                !asset.returned_at &&
                may('hr.resources.manage') &&
                button('إرجاع', returnAssetDescriptor(person, asset))
              }
            />
          ))}
        </FileSection>
      )}
      {details.leave_balances.length > 0 && (
        <FileSection title="أرصدة الإجازات لهذه السنة">
          {details.leave_balances.map(({ id, name, used, remaining }) => (
            <DetailRow
              key={id}
              label={name}
              value={`مستخدم ${used} يوم · ${remaining === null ? 'بدون حد سنوي' : `متبقي ${remaining} يوم`}`}
            />
          ))}
        </FileSection>
      )}
      <div className="mt-3 flex flex-wrap gap-2">
        {may('hr.payroll.prepare') && button('إضافة بدل أو استقطاع', adjustmentDescriptor(person))}
        {may('hr.employees.state') &&
          may('hr.resources.manage') &&
          employed &&
          button('إنهاء الخدمة', terminateDescriptor(person, may), { danger: true })}
      </div>
    </>
  )
}

const SETTLEMENT = {
  approved_salary_due: 'رواتب سابقة معتمدة لم تُصرف',
  advance_remaining: 'سلف متبقية',
  commission_due: 'عمولات معتمدة متبقية',
  commission_pending: 'عمولات تحتاج مراجعة',
}

type EndOfServiceProps = {
  details: EmployeeDetails
  offboarding: NonNullable<EmployeeDetails['offboarding']>
  may: HrRights
}

/** As it stood when the service ended. It pays nothing by itself. */
function EndOfService({ details: { person }, offboarding, may }: EndOfServiceProps) {
  const { ends_on, reason, settlement } = offboarding
  /** Whose statement is being printed. */
  const [printing, setPrinting] = useState<number | null>(null)
  const earned = settlement.earned_payroll
  const mayPrint =
    may('hr.payroll.view') && may('hr.commission.view') && may('hr.advance.view') && may('hr.reports.view')
  return (
    <div className="k-box mt-3">
      <h3 className="font-semibold">
        كشف نهاية الخدمة · <span className="k-ltr">{ends_on}</span>
      </h3>
      <p>
        <Sentence text={reason} />
      </p>
      {Object.entries(SETTLEMENT).map(([name, label]) => {
        const amount = settlement[name]
        return typeof amount === 'number' && <DetailRow key={name} label={label} value={<Money amount={amount} />} />
      })}
      {typeof earned === 'object' && earned !== null && (
        <p className="mt-1">المحتسب حتى آخر يوم عمل: {formatMoney(Number((earned as { net?: unknown }).net) || 0)}</p>
      )}
      <p className="mt-2 text-xs text-ink-soft">
        يُعتمد الأجر المحتسب ضمن مسير الفترة عند إقفالها، ثم يُصرف من الخزينة بصلاحية الصرف. رصيد الإجازة يُسوّى بحسب
        السياسة ببدل موثّق. هذا الكشف لا ينشئ دفعة تلقائية.
      </p>
      {mayPrint && (
        <button type="button" className="k-btn sm mt-2" onClick={() => setPrinting(person.id)}>
          طباعة كشف نهاية الخدمة
        </button>
      )}
      {printing !== null && (
        <HrReportExportDialog
          report="settlement"
          query={{ period: 'this_month', person_id: printing }}
          onClose={() => setPrinting(null)}
        />
      )}
    </div>
  )
}

function PrivateData({ info }: { info: EmployeeDetails['private_info'] }) {
  if (Object.keys(info).length === 0) return null
  const rows: [label: string, value: string | undefined][] = [
    ['تاريخ الميلاد', info.birth_date],
    ['رقم الهوية', info.national_id],
    ['الجنس', info.gender && wordLabel(GenderLabels, info.gender)],
    ['المصرف', info.bank_name],
    ['الحساب المصرفي', info.bank_account],
  ]
  return (
    <FileSection title="البيانات الخاصة">
      {rows.map(([label, value]) => value && <DetailRow key={label} label={label} value={value} />)}
    </FileSection>
  )
}

function Documents({ documents }: Pick<EmployeeDetails, 'documents'>) {
  const download = useMutation({
    mutationFn: hr.document,
    onSuccess: ({ filename, mime, content }) => downloadFile(filename, mime, bytesOfBase64(content)),
  })
  return (
    <FileSection title="المستندات الخاصة">
      {documents.map(({ id, title, expires_on }) => (
        <DetailRow
          key={id}
          label={
            <>
              <b className="text-ink">{title}</b>
              {expires_on && (
                <small className="block">
                  ينتهي: <span className="k-ltr">{expires_on}</span>
                </small>
              )}
            </>
          }
          value={
            <button
              type="button"
              className="k-btn sm"
              disabled={download.isPending}
              onClick={() => download.mutate(id)}
            >
              تنزيل
            </button>
          }
        />
      ))}
      <FailureNote error={download.error} />
    </FileSection>
  )
}
