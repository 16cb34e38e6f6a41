import { expect } from 'vitest'

import { auth } from '../../src/api/kestav/auth'
import { config } from '../../src/api/kestav/config'
import { displayPreferences } from '../../src/api/kestav/displayPreferences'
import type { Contract } from './world'

export const authContract: Contract<typeof auth> = {
  async signIn({ company }) {
    const session = await auth.signIn(company.slug, 'ali.h', company.password)
    expect(session).toMatchObject({ user: { username: 'ali.h' }, branch: { id: 1 } })
    await expect(auth.signIn(company.slug, 'ali.h', 'wrong')).rejects.toMatchObject({ kind: 'invalid_credentials' })
    await expect(auth.signIn(company.slug, 'sara.t', company.password)).rejects.toMatchObject({
      kind: 'password_change_required',
    })
  },
  async session({ server }) {
    expect((await auth.session()).user.role).toBe('admin')
    server.endSessions()
    await expect(auth.session()).rejects.toMatchObject({ kind: 'unauthenticated' })
  },
  async signOut() {
    await auth.signOut()
    await expect(auth.session()).rejects.toMatchObject({ kind: 'unauthenticated' })
  },
}

export const displayPreferencesContract: Contract<typeof displayPreferences> = {
  get: async () => expect(await displayPreferences.get()).toMatchObject({ time_format: '12' }),
  async set({ signIn }) {
    await displayPreferences.set('24')
    expect((await auth.session()).display_time_format).toBe('24')
    await signIn('ali.h')
    await expect(displayPreferences.set('12')).rejects.toMatchObject({ kind: 'forbidden' })
  },
}

export const configContract: Contract<typeof config> = {
  get: async ({ server }) => expect((await config.get()).serverUrl).toBe(server.url),
  setServer: async () => expect((await config.setServer('https://a.example')).serverUrl).toBe('https://a.example'),
}
