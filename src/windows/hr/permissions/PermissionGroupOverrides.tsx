import { TriangleAlert } from 'lucide-react'
import type { EffectivePermission, PermissionGroup } from '../../../api/kestav/permissions'
import { RadioGroup } from '../../../ui/fields/RadioGroup'
import { intoView } from '../../../ui/intoView'
import { type ExceptionChoice, type ExceptionChoices, storedChoice } from './exceptions'

const PermissionSourceLabels: Record<EffectivePermission['source'], string> = {
  admin: 'مدير عام',
  deny: 'ممنوع بشكل فردي',
  grant: 'مسموح بشكل فردي',
  role: 'من الدور',
  none: 'غير ممنوح',
}

const CHOICES = [
  { value: 'inherit', label: 'حسب الدور', tone: 'violet' },
  { value: 'grant', label: 'سماح', tone: 'success' },
  { value: 'deny', label: 'منع', tone: 'danger' },
] as const

type PermissionGroupOverridesProps = {
  group: PermissionGroup
  held: ReadonlyMap<string, EffectivePermission>
  /** Not saved yet. */
  chosen: ExceptionChoices
  onChoose: (name: string, choice: ExceptionChoice) => void
}

/** What somebody holds of one group of rights, as the server worked it out, and the exceptions to it. */
export function PermissionGroupOverrides({ group, held, chosen, onChoose }: PermissionGroupOverridesProps) {
  const { title, permissions } = group
  const allowed = permissions.filter(({ name }) => held.get(name)?.allowed).length
  return (
    <details
      className="k-panel permission-group"
      // The last ones would open below the end of the list.
      onToggle={({ currentTarget }) => currentTarget.open && intoView(currentTarget)}
    >
      <summary>
        {title}{' '}
        <span className="k-soft font-normal">
          ({allowed}/{permissions.length} ممنوحة)
        </span>
      </summary>
      {permissions.map(({ name, label, sensitive }) => (
        <div key={name} className="permission-line">
          <span className="k-grow min-w-44">
            {sensitive && (
              <span role="img" aria-label="حساسة" title="حساسة" className="k-warn me-1 inline-block align-middle">
                <TriangleAlert className="i s" />
              </span>
            )}
            {label}
            <HeldState permission={held.get(name)} />
          </span>
          <RadioGroup<ExceptionChoice>
            className="k-seg sm"
            label={label}
            value={chosen[name] ?? storedChoice(held, name)}
            options={CHOICES}
            onChange={(choice) => onChoose(name, choice)}
          >
            {(option) => (
              <>
                <span className="k-sr">{label}: </span>
                {option.label}
              </>
            )}
          </RadioGroup>
        </div>
      ))}
    </details>
  )
}

function HeldState({ permission }: { permission: EffectivePermission | undefined }) {
  const { allowed = false, source = 'none', roles = [] } = permission ?? {}
  return (
    <small className="k-soft block">
      <span className={allowed ? 'k-good' : undefined}>{allowed ? '✓' : '✗'}</span> {PermissionSourceLabels[source]}
      {source === 'role' && roles.length > 0 && ` (${roles.join('، ')})`}
    </small>
  )
}
