import { joinClasses } from '../../ui/classes'

type EmployeeAvatarProps = { name: string; photo?: string | null; large?: boolean }

/** Somebody's photo, or the initials in its place. */
export function EmployeeAvatar({ name, photo, large = false }: EmployeeAvatarProps) {
  const className = joinClasses('hr-avatar', large && 'large')
  if (photo) return <img className={className} src={photo} alt={name} />
  const initials = name
    .trim()
    .split(/\s+/)
    .slice(0, 2)
    .map((word) => Array.from(word)[0])
  return (
    <span className={className} aria-hidden="true">
      {/* Joined, two Arabic letters would read as a word. */}
      {initials.join('\u202f')}
    </span>
  )
}
