import { mkdtemp, readFile, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, test, vi } from 'vitest'
import { reportFailedStart } from './failedStart'

test.runIf(process.platform === 'linux')('a start that fails says so and keeps its cause in a file', async () => {
  const folder = await mkdtemp(join(tmpdir(), 'start-'))
  const userData = join(folder, 'new', 'data')
  await writeFile(join(folder, 'zenity'), `#!/bin/sh\nprintf '%s\\n' "$@" > '${folder}/shown'`, { mode: 0o755 })
  vi.stubEnv('PATH', `${folder}:${process.env.PATH}`)
  vi.stubEnv('KESTAV_USER_DATA_DIR', userData)
  vi.stubEnv('KESTAV_HEADLESS', '')
  await reportFailedStart(new Error('no browser', { cause: new Error('a policy forbids it') }))
  vi.unstubAllEnvs()

  const log = join(userData, 'startup-failure.log')
  expect(await readFile(log, 'utf8')).toMatch(/no browser[\s\S]*a policy forbids it/)
  const shown = await readFile(join(folder, 'shown'), 'utf8')
  expect(shown).toContain('تعذّر تشغيل التطبيق.')
  expect(shown).toContain(log)
  await rm(folder, { recursive: true })
})
