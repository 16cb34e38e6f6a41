/*
 * Downloads the staff data for two users, cuts the server off and expects the main readings to be
 * answered from the copy.
 */
import { expect, test } from 'vitest'
import { TestEngine } from '../../../test/host/testEngine'

test.each(['zainab.k', 'ali.h'])(
  'the host takes the staff of %s along for reading without the server',
  async (user) => {
    const app = await TestEngine.start(user)
    try {
      const online = await app.get('/hr/api/page', { page_size: 100 })
      const { total } = (online.ok ? online.data : {}) as { total: number }
      await app.engine.hr.download()
      // The copy must hold as many people as the online directory reports for the same user.
      expect(app.engine.hr.status()).toMatchObject({ ready: true, people: total })
      app.engine.offline = true
      for (const path of ['/hr/api/lookups', '/hr/api/overview', '/hr/api/people/2', '/hr/api/workspace'])
        expect(await app.get(path)).toMatchObject({ ok: true, source: 'offline' })
    } finally {
      await app.close()
    }
  },
)
