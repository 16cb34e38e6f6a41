import { afterEach, expect, test, vi } from 'vitest'
import { promotionTime } from './promotionTime'

afterEach(() => {
  vi.unstubAllEnvs()
})

test.each([
  { zone: 'Asia/Baghdad', local: '2026-12-25T10:00', sent: '2026-12-25T07:00:00' },
  { zone: 'Asia/Baghdad', local: '2027-01-01T02:30', sent: '2026-12-31T23:30:00' },
  { zone: 'UTC', local: '2026-12-25T10:00', sent: '2026-12-25T10:00:00' },
])('$local on a computer in $zone is sent as $sent', ({ zone, local, sent }) => {
  vi.stubEnv('TZ', zone)
  expect(promotionTime(local)).toBe(sent)
})
