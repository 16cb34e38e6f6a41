import { mkdtemp, readdir, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, test, vi } from 'vitest'
import { startBrowser } from './browserProcess'

const TYPE = `<?xml version="1.0"?><mime-info xmlns="http://www.freedesktop.org/standards/shared-mime-info">
<mime-type type="text/x-own"><glob pattern="*.own"/></mime-type></mime-info>`

test.runIf(process.platform === 'linux')('nothing is made beside a folder with a blank in its name', async () => {
  const folder = await mkdtemp(join(tmpdir(), 'blank-'))
  await writeFile(join(folder, 'own.xml'), TYPE)
  // What a browser does when it installs the page.
  const browser = join(folder, 'browser.sh')
  await writeFile(
    browser,
    `#!/bin/sh\ncd ${folder}\nxdg-mime install --mode user --novendor own.xml\necho Missing display >&2\n`,
    {
      mode: 0o755,
    },
  )
  vi.stubEnv('KESTAV_BROWSER', browser)
  await expect(startBrowser({ profile: join(folder, 'my data', 'browser') })).rejects.toThrow(
    "can't be used: Missing display",
  )
  vi.unstubAllEnvs()
  expect((await readdir(folder)).sort()).toEqual(['browser.sh', 'my data', 'own.xml'])
  await rm(folder, { recursive: true })
})
