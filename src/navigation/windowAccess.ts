import { useMemo } from 'react'
import type { Permission, Session } from '../../shared/session'
import { SessionStore } from '../state/session'
import { WINDOW_IDS, type WindowId } from '../state/windows'
import { WindowRegistry } from './windowRegistry'

const NONE: Permission[] = []

/** The products window also holds the inventory audit, whose own right is enough to open it. */
export function admits(id: WindowId, permissions: Permission[]): boolean {
  if (id === 'products' && permissions.includes('inventory.audit.view')) return true
  const { permission } = WindowRegistry[id]
  return !permission || permissions.includes(permission)
}

export function canOpenWindow(id: WindowId, session: Session | null): boolean {
  return session !== null && Object.hasOwn(WindowRegistry, id) && admits(id, session.permissions)
}

/** The windows that these rights open, in display order. */
export const permittedWindows = (permissions: Permission[]) => WINDOW_IDS.filter((id) => admits(id, permissions))

export function usePermittedWindows(): WindowId[] {
  const permissions = usePermissionKeys()
  return useMemo(() => permittedWindows(permissions), [permissions])
}

/** The session's rights; the list keeps its identity while they stay the same. */
export function usePermissionKeys(): Permission[] {
  const text = SessionStore((s) => s.session?.permissions.join(' ') ?? '')
  return useMemo(() => (text ? (text.split(' ') as Permission[]) : NONE), [text])
}
