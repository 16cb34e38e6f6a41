import { useMemo } from 'react'
import type { Permission } from '../../../shared/session'
import { admits, usePermissionKeys } from '../../navigation/windowAccess'
import { WindowStore } from '../../state/windows'
import { recordVisit } from './navigationStore'
import { type NavigationItem, NavigationTree } from './navigationTree'

function isPermitted({ target, permission }: NavigationItem, permissions: Permission[]): boolean {
  if (permission) return permissions.includes(permission)
  return target.kind === 'run' || admits(target.window, permissions)
}

/** The pages of the navigation tree that these rights open; a section without any is left out. */
export function permittedNavigation(permissions: Permission[]) {
  const groups = NavigationTree.map((section) => ({
    ...section,
    items: section.items.filter((item) => isPermitted(item, permissions)),
  })).filter((section) => section.items.length > 0)
  const items = groups.flatMap((section) => section.items)
  return { groups, items, byId: new Map(items.map((item) => [item.id, item])) }
}

export function usePermittedNavigation() {
  const permissions = usePermissionKeys()
  return useMemo(() => permittedNavigation(permissions), [permissions])
}

/** Callers offer permitted pages only. */
export function openNavigationItem({ id, target }: NavigationItem) {
  recordVisit(id)
  if (target.kind === 'window') WindowStore.getState().open(target.window)
  else target.run()
}
