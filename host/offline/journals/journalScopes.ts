import type { Session } from '../../../shared/session'
import { sha256Json } from '../../basics/digest'

/** Under which scopes the command journals keep the commands of one signed-in context. */
export function journalScopes(
  context: string,
  { tenant, user, branch, branch_scope = 'branch' }: Session,
): { customers: string; stock: string; audit: string } {
  const identity = [tenant.id, tenant.slug, user.id, branch?.id ?? null, branch_scope]
  return {
    customers: sha256Json([context, JSON.stringify(identity)]),
    stock: sha256Json([`${context}:stock-operations`, JSON.stringify(identity)]),
    audit: sha256Json([context, ...identity]),
  }
}
