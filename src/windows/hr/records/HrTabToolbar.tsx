import { CalendarDays, Plus } from 'lucide-react'
import type { HrLookups } from '../../../api/kestav/hr'
import { FilterDay, FilterMonth } from '../../../ui/fields/FilterDate'
import { SegmentedChoice } from '../../../ui/fields/SegmentedChoice'
import type { OpenHrAction } from '../actions/hrAction'
import {
  createDepartmentDescriptor,
  createLeaveTypeDescriptor,
  createShiftDescriptor,
  preparePayrollDescriptor,
} from '../actions/toolbarActions'
import type { HrRights, HrTab } from '../hrWords'

type HrTabToolbarProps = {
  tab: HrTab
  may: HrRights
  online: boolean
  lookups: HrLookups
  /** Of the payroll, YYYY-MM. */
  month: string
  onMonth: (month: string) => void
  /** Of the attendance. */
  date: string
  onDate: (date: string) => void
  /** Commissions in place of advances. */
  commissions: boolean
  onCommissions: (shown: boolean) => void
  onAction: OpenHrAction
  onAdvance: () => void
  onLeave: () => void
  onCalendar: () => void
}

/** What a tab offers besides the search and the filters of all tabs. */
export function HrTabToolbar(props: HrTabToolbarProps) {
  const { tab, may, online, lookups, month, onAction } = props
  const calendar = may('hr.settings.manage') && (
    <button type="button" className="k-btn" disabled={!online} onClick={props.onCalendar}>
      <CalendarDays className="i" />
      تقويم العمل
    </button>
  )
  switch (tab) {
    case 'employees':
      return null
    case 'attendance':
      return (
        <>
          <FilterDay
            clearable
            aria-label="تاريخ الدوام"
            className="h-9 w-40 flex-none"
            value={props.date}
            onChange={props.onDate}
          />
          {calendar}
        </>
      )
    case 'payroll':
      return (
        <>
          <FilterMonth
            clearable
            aria-label="شهر الرواتب"
            className="h-9 w-44 flex-none"
            value={month}
            onChange={props.onMonth}
          />
          {may('hr.payroll.prepare') && (
            <Primary
              label="احتساب مسير"
              disabled={!online}
              onClick={() => onAction(preparePayrollDescriptor(lookups, month))}
            />
          )}
        </>
      )
    case 'advances':
      return (
        <>
          <SegmentedChoice
            label="السلف والعمولات"
            value={props.commissions ? 'commissions' : 'advances'}
            onChange={(list) => props.onCommissions(list === 'commissions')}
            options={[
              { value: 'advances', label: 'السلف', disabled: !may('hr.advance.view', 'hr.self') },
              { value: 'commissions', label: 'العمولات', disabled: !may('hr.commission.view', 'hr.self') },
            ]}
          />
          {!props.commissions && may('hr.advance.create') && <Primary label="طلب سلفة" onClick={props.onAdvance} />}
        </>
      )
    case 'leave':
      return may('hr.leave.manage', 'hr.self') && <Primary label="طلب إجازة" onClick={props.onLeave} />
    case 'resources':
      return (
        <>
          {calendar}
          {may('hr.shifts.manage') && (
            <button type="button" className="k-btn" onClick={() => onAction(createShiftDescriptor(lookups))}>
              إضافة وردية
            </button>
          )}
          {may('hr.resources.manage') && (
            <button type="button" className="k-btn" onClick={() => onAction(createDepartmentDescriptor(lookups))}>
              إضافة قسم
            </button>
          )}
          {may('hr.settings.manage') && (
            <button type="button" className="k-btn" onClick={() => onAction(createLeaveTypeDescriptor())}>
              أنواع الإجازات
            </button>
          )}
        </>
      )
    default:
      return tab satisfies never
  }
}

const Primary = ({ label, disabled, onClick }: { label: string; disabled?: boolean; onClick: () => void }) => (
  <button type="button" className="k-btn primary" disabled={disabled} onClick={onClick}>
    <Plus className="i" />
    {label}
  </button>
)
