/*
 * Answers the desktop calls for login, logout, the current session and the time format. Login
 * checks the credentials against the call's company, starts a session there and describes it with
 * sessionOf(), which the session route runs afresh on later calls. Changed roles, permissions or
 * settings therefore show at the next read. The time format lives in the company's settings, so
 * one change reaches all of its users.
 */
import { z } from 'zod'
import { type Session, timeFormatSchema } from '../../../shared/session'
import type { Company } from '../company/company'
import { partOf } from '../company/company'
import type { User } from '../company/records'
import { permissionsOf } from '../company/staff'
import type { Call } from '../http/call'
import { Refusal } from '../http/refusal'
import { revisionOf } from '../http/revisions'
import type { Group } from '../http/router'

export const auth: Group = {
  ok: {
    'POST /api/v1/desktop/auth/login': ['anybody', signIn],
    'GET /api/v1/desktop/auth/session': [
      'signed in',
      (call) => ({ session: sessionOf(call.company, call.user, call.branchId) }),
    ],
    'POST /api/v1/desktop/auth/logout': ['anybody', signOut],
    'GET /api/v1/desktop/display-preferences': ['signed in', preferences],
    'POST /api/v1/desktop/display-preferences': ['manage_settings', setTimeFormat],
  },
}

const credentials = z.object({ tenant_slug: z.string(), username: z.string(), password: z.string() })

function signIn(call: Call) {
  const { company } = call
  const { tenant_slug, username, password } = call.read(credentials)
  // Only the typed name is trimmed and lowercased, so stored usernames must be lower case already:
  // ' Cashier ' finds 'cashier'. Inactive users are passed over as if unknown.
  const user = company.users.rows.find((user) => user.username === username.trim().toLowerCase() && user.active)
  if (tenant_slug.trim() !== company.slug || !user || password !== company.password)
    throw new Refusal(401, 'بيانات الدخول غير صحيحة.', 'invalid_credentials')
  // Comes after the password check, so only someone with the right credentials learns that the
  // password is temporary. No session has been started yet.
  if (user.must_change_password) throw new Refusal(403, 'كلمة المرور مؤقتة.', 'password_change_required')
  const { sessions } = company
  call.replyHeaders['set-cookie'] = sessions.lineOf(sessions.start(user.id, user.branch_id))
  return { session: sessionOf(company, user, user.branch_id) }
}

function signOut(call: Call) {
  call.company.sessions.end(call.request.headers.cookie)
  // A browser replaces a cookie only if name and path match, and Max-Age=0 makes it drop the
  // cookie at once.
  call.replyHeaders['set-cookie'] = 'kestav_session=; Path=/; Max-Age=0'
  return { signed_out: true }
}

/** What a user's HR rights depend on besides permissions and roles. Whoever changes it bumps the number. */
export const hrScopes = partOf(() => new Map<number, number>())

/**
 * With multiBranch off the scope is 'shared' whatever branch was passed. With it on, a found
 * branch gives 'branch' and none gives 'all'. A user without an entry in hrScopes counts as 0 in
 * the revision.
 */
export function sessionOf(company: Company, user: User, branchId: number | null): Session {
  const branch = company.branches.find(company.settings.multiBranch ? branchId : null)
  return {
    user: { id: user.id, name: user.name, username: user.username ?? '', role: user.role },
    tenant: { id: company.id, slug: company.slug, name: company.name, business_type: company.business_type },
    branch: branch ? { id: branch.id, name: branch.name } : null,
    branch_scope: !company.settings.multiBranch ? 'shared' : branch ? 'branch' : 'all',
    roles: user.role_ids.map((id) => company.roles.get(id).name),
    permissions: permissionsOf(company, user),
    session_max_age_seconds: company.sessions.maxAgeSeconds,
    hr_scope_revision: revisionOf([user.id, hrScopes(company).get(user.id) ?? 0]),
    offline_pos_enabled: true,
    display_time_format: company.settings.timeFormat,
  }
}

function preferences({ company }: Call) {
  return { time_format: company.settings.timeFormat, timezone: 'Asia/Baghdad' }
}

function setTimeFormat(call: Call) {
  call.company.settings.timeFormat = call.read(z.object({ time_format: timeFormatSchema })).time_format
  return preferences(call)
}
