import { BadgeCheck, ChevronDown, Clock, FileOutput, FileSpreadsheet, Plus, UserRoundSearch } from 'lucide-react'
import type { HrLookups } from '../../api/kestav/hr'
import { NO_DRAFT } from '../../marks'
import { SelectField, type SelectOption } from '../../ui/fields/SelectField'
import { IconButton } from '../../ui/IconButton'
import type { BulkMode } from './actions/requestActions'
import type { HrRights } from './hrWords'

export type HrDialog = 'approvals' | 'recruitment' | 'export' | 'calendar' | 'corrections'

type HrToolbarProps = {
  may: HrRights
  online: boolean
  lookups: HrLookups | undefined
  onEmployees: boolean
  /** An open file takes a part of the window. */
  narrow: boolean
  selectedCount: number
  canExportSelected: boolean
  summaryShown: boolean
  onSummary: () => void
  onDialog: (dialog: HrDialog) => void
  onHire: () => void
  onAttendance: () => void
  onExportSelected: () => void
  onBulk: (mode: BulkMode) => void
}

/** What the window offers on every tab, and for the ticked employees. */
export function HrToolbar(props: HrToolbarProps) {
  const { may, lookups, onEmployees, selectedCount, summaryShown, onDialog } = props
  const selecting = onEmployees && selectedCount > 0
  return (
    <div
      // In one row also with what a tick adds: a second one would move the list under the pointer.
      className={
        selecting ? 'k-toolbar flex-wrap max-[1240px]:[&>.k-btn>svg:not(.turns)]:hidden' : 'k-toolbar flex-wrap'
      }
      {...NO_DRAFT}
    >
      <button type="button" className="k-btn quiet" aria-expanded={summaryShown} onClick={props.onSummary}>
        ملخص الموظفين
        <ChevronDown className="i s turns" />
      </button>
      <span className="k-grow" />
      {may(
        'hr.leave.approve',
        'hr.advance.approve',
        'hr.attendance.approve',
        'hr.payroll.review',
        'hr.payroll.approve',
        'hr.recruitment.manage',
      ) && (
        <button type="button" className="k-btn" onClick={() => onDialog('approvals')}>
          <BadgeCheck className="i" />
          مركز الموافقات
        </button>
      )}
      {may('hr.recruitment.manage') && (
        <button type="button" className="k-btn" disabled={!lookups} onClick={() => onDialog('recruitment')}>
          <UserRoundSearch className="i" />
          طلبات التوظيف
        </button>
      )}
      {may('hr.employees.create') && (
        <button
          type="button"
          // The other tabs have a primary action of their own.
          className={onEmployees ? 'k-btn primary' : 'k-btn'}
          disabled={!lookups}
          onClick={props.onHire}
        >
          <Plus className="i" />
          إضافة موظف
        </button>
      )}
      {may('hr.attendance.record', 'hr.self') && (
        <button type="button" className="k-btn" disabled={!lookups} onClick={props.onAttendance}>
          <Clock className="i" />
          تسجيل حضور
        </button>
      )}
      {selecting && may('hr.reports.view') && (
        <button type="button" className="k-btn" disabled={!props.canExportSelected} onClick={props.onExportSelected}>
          <FileSpreadsheet className="i" />
          تصدير المحددين
        </button>
      )}
      {selecting && lookups && (
        <SelectField<BulkMode>
          aria-label="إجراء جماعي للمحددين"
          className="h-9 w-44 max-[1240px]:w-36"
          disabled={!props.online}
          value=""
          placeholder={`إجراء لـ ${selectedCount} موظف`}
          onChange={(mode) => mode && props.onBulk(mode)}
          options={bulkModes(may)}
        />
      )}
      {may('hr.reports.view') &&
        (props.narrow ? (
          <IconButton label="طباعة وتصدير" onClick={() => onDialog('export')}>
            <FileOutput className="i" />
          </IconButton>
        ) : (
          <button type="button" className="k-btn" onClick={() => onDialog('export')}>
            <FileOutput className="i" />
            طباعة وتصدير
          </button>
        ))}
    </div>
  )
}

const bulkModes = (may: HrRights): SelectOption<BulkMode>[] => [
  ...(may('hr.employees.edit')
    ? ([
        { value: 'department', label: 'تغيير القسم' },
        { value: 'branch', label: 'تغيير الفرع' },
      ] as const)
    : []),
  ...(may('hr.shifts.manage') ? ([{ value: 'shift', label: 'تعيين وردية' }] as const) : []),
  ...(may('hr.employees.state') ? ([{ value: 'state', label: 'تحديث الحالة' }] as const) : []),
]
