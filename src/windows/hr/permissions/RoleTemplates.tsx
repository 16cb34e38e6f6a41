import { useState } from 'react'
import { permissions } from '../../../api/kestav/permissions'
import { DRAFT_SCOPE } from '../../../marks'
import { ConnectionStore } from '../../../state/connection'
import { BusyButton } from '../../../ui/BusyButton'
import { ReadNote } from '../../../ui/lists/ReadNote'
import { useRead } from '../../../ui/lists/useRead'
import { useWrite } from '../../../ui/writes/useWrite'
import { permissionQueries } from './queries'

/** Ready-made roles that the company can take over. */
export function RoleTemplates({ active }: { active: boolean }) {
  const online = ConnectionStore((s) => s.status === 'online')
  const templates = useRead({ ...permissionQueries.templates, enabled: active })
  const { data } = templates
  const [ticked, setTicked] = useState<readonly string[]>([])
  const install = useWrite({
    send: permissions.installTemplates,
    success: (_keys, { created, skipped }) =>
      `أُضيف ${created.length} دور${skipped.length > 0 ? ` — تجاوزت ${skipped.length} موجود مسبقاً` : ''}`,
    report: (sent) => setTicked((now) => now.filter((key) => !sent.includes(key))),
    refreshes: ['permissions'],
  })
  const wanted = (data?.rows ?? []).flatMap(({ key, installed }) => (!installed && ticked.includes(key) ? [key] : []))
  return (
    <section className="k-panel grid gap-2.5 p-3" aria-label="الأدوار الجاهزة" {...DRAFT_SCOPE}>
      <p className="k-soft text-xs">تُضاف كأدوار عادية تقدر تعدّلها بعد ذلك. لا يُستبدل دور موجود بنفس الاسم.</p>
      <ReadNote read={templates} />
      {data?.rows.map(({ key, name, description, permissions, installed }) => (
        <label key={key} className="k-check-field">
          <input
            type="checkbox"
            className="k-check"
            checked={installed || ticked.includes(key)}
            disabled={installed}
            onChange={(event) =>
              setTicked(event.target.checked ? [...ticked, key] : ticked.filter((other) => other !== key))
            }
          />
          <span className="k-grow">
            <b>{name}</b> {installed && <span className="k-good text-xs">مضاف</span>}
            <small>
              {description} · {permissions.length} صلاحية
            </small>
          </span>
        </label>
      ))}
      <BusyButton
        className="k-btn"
        busy={install.isPending}
        disabled={!online || wanted.length === 0}
        onClick={() => install.mutate(wanted)}
      >
        إضافة المحدد ({wanted.length})
      </BusyButton>
    </section>
  )
}
