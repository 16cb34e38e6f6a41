import { Plus, Trash2 } from 'lucide-react'
import { useRef, useState } from 'react'
import { permissions, type Role } from '../../../api/kestav/permissions'
import { ConnectionStore } from '../../../state/connection'
import { ConfirmDialog } from '../../../ui/dialogs/ConfirmDialog'
import { useLeaveQuestion } from '../../../ui/dialogs/useLeaveQuestion'
import { EmptyState } from '../../../ui/EmptyState'
import { IconButton } from '../../../ui/IconButton'
import { ReadNote } from '../../../ui/lists/ReadNote'
import { useRead } from '../../../ui/lists/useRead'
import { useWrite } from '../../../ui/writes/useWrite'
import { permissionQueries } from './queries'
import { RoleForm } from './RoleForm'
import { RoleTemplates } from './RoleTemplates'

/** One opening of the editor; another one, even of the same role, is another object. */
type Editing = { key: string; role: Role | null }

export function RolesEditor({ active }: { active: boolean }) {
  const online = ConnectionStore((s) => s.status === 'online')
  const roles = useRead({ ...permissionQueries.roles, enabled: active })
  const { data } = roles
  const [editing, setEditing] = useState<Editing | null>(null)
  const [deleting, setDeleting] = useState<Role | null>(null)
  const [showsTemplates, setShowsTemplates] = useState(false)
  const editor = useRef<HTMLDivElement>(null)
  const { leave, question } = useLeaveQuestion(editor)
  const open = (role: Role | null) => leave(() => setEditing({ key: crypto.randomUUID(), role }))
  const remove = useWrite({
    send: permissions.deleteRole,
    success: () => 'حُذف الدور',
    report: (id) => setEditing((now) => (now?.role?.id === id ? null : now)),
    refreshes: ['permissions'],
  })
  return (
    <div className="permission-columns">
      <div>
        <div className="flex flex-wrap gap-2">
          <button type="button" className="k-btn" disabled={!online} onClick={() => open(null)}>
            <Plus className="i" />
            دور جديد
          </button>
          <button
            type="button"
            className="k-btn"
            aria-expanded={showsTemplates}
            disabled={!online}
            onClick={() => setShowsTemplates(!showsTemplates)}
          >
            الأدوار الجاهزة
          </button>
        </div>
        {showsTemplates && <RoleTemplates active={active} />}
        <ReadNote read={roles} />
        {data?.rows.length === 0 && <p className="k-faint">لا أدوار بعد</p>}
        {data && data.rows.length > 0 && (
          <div className="k-panel overflow-hidden">
            {data.rows.map((role) => (
              <div key={role.id} className="relative">
                <button
                  type="button"
                  className="permission-person pe-11"
                  aria-pressed={editing?.role?.id === role.id}
                  onClick={() => open(role)}
                >
                  <span className="k-grow">
                    <b className="block">{role.name}</b>
                    <small className="k-soft">
                      {role.permissions.length} صلاحية · {role.employees} موظف
                    </small>
                  </span>
                </button>
                <IconButton
                  className="absolute inset-e-2 top-3"
                  label={`حذف الدور ${role.name}`}
                  size="small"
                  tone="danger"
                  disabled={!online}
                  onClick={() => setDeleting(role)}
                >
                  <Trash2 className="i s" />
                </IconButton>
              </div>
            ))}
          </div>
        )}
      </div>
      <div ref={editor}>
        {editing ? (
          <RoleForm
            key={editing.key}
            role={editing.role}
            active={active}
            online={online}
            onCancel={() => leave(() => setEditing(null))}
            onSaved={() => setEditing((now) => (now === editing ? null : now))}
          />
        ) : (
          <EmptyState title="اختر دوراً أو أنشئ دوراً جديداً" />
        )}
      </div>
      {question}
      <ConfirmDialog
        open={deleting !== null}
        title="حذف دور"
        message={`سيُحذف الدور «${deleting?.name}». لا يُحذف دور معيّن لموظفين.`}
        confirmLabel="حذف"
        tone="danger"
        busy={remove.isPending}
        onConfirm={() => deleting && remove.mutate(deleting.id, { onSettled: () => setDeleting(null) })}
        onClose={() => setDeleting(null)}
      />
    </div>
  )
}
