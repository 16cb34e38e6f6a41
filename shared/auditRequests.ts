import type { Session } from './session'

/* How the inventory audit's requests are addressed. Apart from their records, which the page's start does without. */

export const auditBase = '/api/v1/desktop/inventory-audits'
/** Every path of the family; those under /local/ are answered by the host. */
export const auditPath = new RegExp(
  `^${auditBase}(?:/(?:meta|local/status|local/actions|\\d+(?:/(?:commands|history|lines(?:/\\d+/(?:details|movements))?))?))?$`,
)

/** For whom a command is meant. */
export const auditContext = ({ tenant, user, branch, branch_scope }: Session) => ({
  tenant_slug: tenant.slug,
  tenant_id: tenant.id,
  actor_id: user.id,
  branch_id: branch?.id ?? null,
  branch_scope: branch_scope ?? 'branch',
})
