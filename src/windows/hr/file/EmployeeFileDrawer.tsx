import { LoaderCircle, Maximize2, Minimize2, Pencil } from 'lucide-react'
import type { ComponentProps } from 'react'
import type { EmployeeRecord } from '../../../api/kestav/hr'
import { DetailsDrawer } from '../../../ui/dialogs/DetailsDrawer'
import { FailedState } from '../../../ui/FailedState'
import { IconButton } from '../../../ui/IconButton'
import { useRead } from '../../../ui/lists/useRead'
import { failureMessage } from '../../../ui/writes/failures'
import { hrQueries } from '../queries'
import { EmployeeFilePanel } from './EmployeeFilePanel'

type EmployeeFileDrawerProps = {
  /** Null closes it. */
  personId: number | null
  active: boolean
  expanded: boolean
  onExpanded: (expanded: boolean) => void
  onEdit: (employee: EmployeeRecord) => void
  onClose: () => void
  onAttendance: (person: EmployeeRecord, event: 'check_in' | 'check_out') => void
  onAdvance: (person: EmployeeRecord) => void
  onLeave: (person: EmployeeRecord) => void
  onCommissionPolicy: (person: EmployeeRecord) => void
} & Pick<ComponentProps<typeof EmployeeFilePanel>, 'may' | 'onAction'>

/** A person's file beside the list, or in its place. */
export function EmployeeFileDrawer(props: EmployeeFileDrawerProps) {
  const { personId, active, expanded, may } = props
  const details = useRead({ ...hrQueries.details(personId ?? 0), enabled: active && personId !== null })
  const choices = useRead({ ...hrQueries.lookups, enabled: active })
  const { data } = details
  const lookups = choices.data
  // The file is shown with both.
  const failed = [details, choices].find(({ data, error }) => !data && error)
  // Until the new file comes, the last one can be read, but nothing in it pressed: it would meet the wrong person.
  const isCurrent = data?.person.id === personId
  return (
    <DetailsDrawer
      open={personId !== null}
      className={expanded ? 'hr-file expanded' : 'hr-file'}
      title={data?.person.name ?? 'ملف الموظف'}
      closeLabel="إغلاق ملف الموظف"
      onClose={props.onClose}
      actions={
        <>
          {data && may('hr.employees.edit') && (
            <button
              type="button"
              className="k-btn sm"
              disabled={!isCurrent || !lookups}
              onClick={() => props.onEdit(data.person)}
            >
              <Pencil className="i" />
              تعديل
            </button>
          )}
          <IconButton
            size="small"
            label={expanded ? 'تصغير الملف' : 'توسيع الملف'}
            onClick={() => props.onExpanded(!expanded)}
          >
            {expanded ? <Minimize2 className="i s" /> : <Maximize2 className="i s" />}
          </IconButton>
        </>
      }
    >
      {data && lookups ? (
        <div inert={!isCurrent} aria-busy={!isCurrent} className={isCurrent ? undefined : 'opacity-50'}>
          <EmployeeFilePanel
            details={data}
            lookups={lookups}
            may={may}
            onAction={props.onAction}
            onAttendance={(event) => props.onAttendance(data.person, event)}
            onAdvance={() => props.onAdvance(data.person)}
            onLeave={() => props.onLeave(data.person)}
            onCommissionPolicy={() => props.onCommissionPolicy(data.person)}
          />
        </div>
      ) : failed ? (
        <FailedState message={failureMessage(failed.error)} onRetry={() => void failed.refetch()} />
      ) : (
        <div className="k-state">
          <LoaderCircle className="i k-spin" />
          جارٍ التحميل…
        </div>
      )}
    </DetailsDrawer>
  )
}
