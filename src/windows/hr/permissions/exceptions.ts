import type { EffectivePermission, PermissionChanges } from '../../../api/kestav/permissions'

/** How somebody comes by a right: through his roles, or by an exception of his own. */
export type ExceptionChoice = 'inherit' | 'grant' | 'deny'
export type ExceptionChoices = Readonly<Record<string, ExceptionChoice>>

export type HeldPermissions = ReadonlyMap<string, Pick<EffectivePermission, 'override'>>

export const storedChoice = (held: HeldPermissions, name: string): ExceptionChoice =>
  held.get(name)?.override ?? 'inherit'

/** What the server is to change; a choice that it holds already is none. */
export const exceptionChanges = (chosen: ExceptionChoices, held: HeldPermissions): PermissionChanges =>
  Object.fromEntries(
    Object.entries(chosen)
      .filter(([name, choice]) => choice !== storedChoice(held, name))
      .map(([name, choice]) => [name, choice === 'inherit' ? null : choice]),
  )
