import { beforeEach, expect, test, vi } from 'vitest'
import type { Session } from '../../shared/session'
import { SessionStore } from '../state/session'
import { navigationTargetSchema } from './navigationTarget'
import { defaultWorkspacePreferences } from './workspacePreferences'
import { WorkspaceStore } from './workspaceStore'

const SERVER = 'https://server.example'
const session = (user = 1, branch = 1): Session => ({
  user: { id: user, name: 'زينب', username: 'zainab', role: 'admin' },
  tenant: { id: 1, slug: 'company', name: 'شركة', business_type: 'retail' },
  branch: { id: branch, name: 'فرع' },
  branch_scope: 'branch',
  roles: [],
  permissions: ['can_see_orders'],
  session_max_age_seconds: 60,
})
const store = () => WorkspaceStore.getState()

beforeEach(() => {
  const stored = new Map<string, string>()
  vi.stubGlobal('localStorage', {
    getItem: (key: string) => stored.get(key) ?? null,
    setItem: (key: string, value: string) => stored.set(key, value),
  })
  SessionStore.getState().signedIn(session())
  store().reset()
  store().activate(SERVER, session())
})

test('the history belongs to the branch, the preferences to the user', () => {
  store().configure({ ...defaultWorkspacePreferences(), compact: true })
  store().record({ window: 'orders', page: 2 }, true)
  store().record({ window: 'orders', page: 3 }, true)
  store().navigate({ window: 'reports' })

  SessionStore.getState().signedIn(session(1, 2))
  expect(store()).toMatchObject({ recent: [], requests: {}, prefs: { compact: true } })
  SessionStore.getState().signedIn(session(2))
  expect(store()).toMatchObject({ recent: [], prefs: { compact: false } })

  SessionStore.getState().signedIn(session())
  expect(store().saved).toEqual([{ window: 'orders', page: 3 }])
  expect(store().visits).toEqual({ orders: 2 })

  SessionStore.getState().signedOut('signed_out')
  expect(store()).toMatchObject({ ready: false, identity: '', saved: [] })
})

test('forgetting wipes the history; a refused write changes nothing', () => {
  store().record({ window: 'orders' })
  store().configure({ ...defaultWorkspacePreferences(), remember: false })
  store().record({ window: 'orders' })
  expect(store().recent).toEqual([])

  vi.stubGlobal('localStorage', {
    setItem() {
      throw new Error('full')
    },
  })
  expect(store().configure(defaultWorkspacePreferences())).toBe(false)
  expect(store().prefs.remember).toBe(false)
})

test.each([{ tab: 'x'.repeat(31) }, { page: 0 }, { scroll: 10_000_001 }, { entityId: 1.5 }, { somewhere: 'else' }])(
  'a place that does not fit is refused: %j',
  (part) => {
    expect(navigationTargetSchema.safeParse({ window: 'orders', ...part }).success).toBe(false)
    expect(() => store().navigate({ window: 'orders', ...part })).toThrow()
  },
)
