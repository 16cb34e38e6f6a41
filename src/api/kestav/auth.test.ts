import { afterEach, expect, test, vi } from 'vitest'
import { fakeHost, httpFailure, success } from '../fakeHost'
import { auth } from './auth'

afterEach(() => vi.unstubAllGlobals())

const session = {
  user: { id: 4, name: 'سارة', username: 'sara', role: null },
  tenant: { id: 2, slug: 'noor', name: null, business_type: 'retail' },
  branch: null,
  roles: [],
  permissions: ['view_pos', 'a key of a newer server', 7],
  session_max_age_seconds: 3_600,
}

test('sign-in remembers the identity as the server writes it', async () => {
  const host = fakeHost({ answer: success({ ok: true, session }) })
  expect((await auth.signIn('Noor', 'SARA', 'x')).permissions).toEqual(['view_pos'])
  expect(host.calls).toEqual(['remember {"tenantSlug":"noor","username":"sara"}'])
})

test('signing out clears the host in every case, and reports only what the user can act on', async () => {
  const unreachable = fakeHost({ answer: { ok: false, failure: 'network' } })
  await auth.signOut()
  expect(unreachable.calls).toEqual(['clearSession'])
  const forbidden = fakeHost({ answer: httpFailure(403) })
  await expect(auth.signOut()).rejects.toMatchObject({ kind: 'forbidden' })
  expect(forbidden.calls).toEqual(['clearSession'])
})
