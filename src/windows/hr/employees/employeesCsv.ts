import type { EmployeeRecord } from '../../../api/kestav/hr'
import { downloadCsv } from '../../../ui/downloadFile'
import { csvText } from '../../../ui/lists/csvText'
import { hrLabel } from '../hrWords'

const COLUMNS: [header: string, value: (employee: EmployeeRecord) => string][] = [
  ['الرقم', ({ code }) => code],
  ['الموظف', ({ name }) => name],
  ['القسم', ({ department }) => department],
  ['الوظيفة', ({ job_title }) => job_title],
  ['الهاتف', ({ phone }) => phone],
  ['الفرع', ({ branch }) => branch],
  ['الحالة', ({ status }) => hrLabel(status)],
]

export const exportEmployeesCsv = (employees: readonly EmployeeRecord[]): void =>
  downloadCsv(
    'KESTAV-employees.csv',
    csvText([
      COLUMNS.map(([header]) => header),
      ...employees.map((employee) => COLUMNS.map(([, value]) => value(employee))),
    ]),
  )
