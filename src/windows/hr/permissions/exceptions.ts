import type { EffectivePermission, PermissionChanges } from '../../../api/kestav/permissions'

/** How somebody comes by a right: through his roles, or by an exception of his own. */
export type ExceptionChoice = 'inherit' | 'grant' | 'deny'
export type ExceptionChoices = Readonly<Record<string, ExceptionChoice>>

export type HeldPermissions = ReadonlyMap<string, Pick<EffectivePermission, 'override'>>

export const storedChoice = (held: HeldPermissions, name: string): ExceptionChoice =>
  held.get(name)?.override ?? 'inherit'

/** A choice that gives back what the server holds is none: kept, it would undo what a colleague changes meanwhile. */
export function withChoice(chosen: ExceptionChoices, held: HeldPermissions, name: string, choice: ExceptionChoice) {
  const { [name]: _, ...others } = chosen
  return choice === storedChoice(held, name) ? others : { ...others, [name]: choice }
}

/** What the server is to change; a choice that it holds already is none. */
export const exceptionChanges = (chosen: ExceptionChoices, held: HeldPermissions): PermissionChanges =>
  Object.fromEntries(
    Object.entries(chosen)
      .filter(([name, choice]) => choice !== storedChoice(held, name))
      .map(([name, choice]) => [name, choice === 'inherit' ? null : choice]),
  )
