import { ChevronLeft } from 'lucide-react'
import type { EmployeeRecord } from '../../../api/kestav/hr'
import type { TableColumn } from '../../../ui/lists/tableColumn'
import { Money } from '../../../ui/Money'
import { EmployeeAvatar } from '../EmployeeAvatar'
import { HrStatusPill } from '../HrStatusPill'
import { formatHrDate } from '../hrTime'

type EmployeeColumnsOptions = { showsPay: boolean; onOpen: (employee: EmployeeRecord) => void }

export const employeeColumns = ({ showsPay, onOpen }: EmployeeColumnsOptions): TableColumn<EmployeeRecord>[] => [
  {
    id: 'person',
    header: 'الموظف',
    width: '28%',
    cell: ({ name, photo_data, code }) => (
      <span className="flex items-center gap-2.5">
        <EmployeeAvatar name={name} photo={photo_data} />
        <span>
          <b className="two text-ink text-sm" title={name}>
            {name}
          </b>
          <span className="k-ltr block w-fit text-2xs text-ink-faint">{code}</span>
        </span>
      </span>
    ),
  },
  { id: 'department', header: 'القسم', minTableWidth: 760, cell: ({ department }) => department || '—' },
  { id: 'job', header: 'الوظيفة', minTableWidth: 1050, cell: ({ job_title }) => job_title || '—' },
  ...(showsPay ? [PAY] : []),
  {
    id: 'attendance',
    header: 'دوام اليوم',
    width: '130px',
    align: 'center',
    cell: ({ attendance }) => (attendance ? <HrStatusPill state={attendance.state} /> : '—'),
  },
  {
    id: 'updated',
    header: 'آخر تحديث',
    minTableWidth: 1180,
    cell: ({ updated_at }) => formatHrDate(updated_at),
  },
  {
    id: 'open',
    header: 'الإجراء',
    width: '80px',
    cell: (employee) => (
      <button type="button" className="k-row-act inline-flex items-center gap-1" onClick={() => onOpen(employee)}>
        فتح
        <ChevronLeft className="i s" />
      </button>
    ),
  },
]

const PAY: TableColumn<EmployeeRecord> = {
  id: 'salary',
  header: 'الأجر الأساسي',
  minTableWidth: 860,
  align: 'end',
  cell: ({ salary }) => (salary === undefined ? '—' : <Money amount={salary} />),
}
