import './permissions.css'
import { useRef, useState } from 'react'
import { WindowStore } from '../../../state/windows'
import { useLeaveQuestion } from '../../../ui/dialogs/useLeaveQuestion'
import { TabStrip } from '../../../ui/TabStrip'
import { PermissionAuditLog } from './PermissionAuditLog'
import { PermissionEmployeesList } from './PermissionEmployeesList'
import { RolesEditor } from './RolesEditor'

const TABS = [
  { id: 'employees', label: 'صلاحيات الموظفين' },
  { id: 'roles', label: 'الأدوار' },
  { id: 'audit', label: 'سجل التغييرات' },
] as const
type PermissionTab = (typeof TABS)[number]['id']

/** Who may do what. The rights of the signed-in user himself change with his next session check. */
export function PermissionsWindow() {
  const active = WindowStore((s) => s.active === 'permissions')
  const [tab, setTab] = useState<PermissionTab>('employees')
  const frame = useRef<HTMLDivElement>(null)
  const { leave, question } = useLeaveQuestion(frame)
  return (
    <div ref={frame} className="k-frame-body">
      <TabStrip label="أقسام الصلاحيات" tabs={TABS} value={tab} onChange={(next) => leave(() => setTab(next))} />
      {tab === 'employees' && <PermissionEmployeesList active={active} />}
      {tab === 'roles' && <RolesEditor active={active} />}
      {tab === 'audit' && <PermissionAuditLog active={active} />}
      {question}
    </div>
  )
}
