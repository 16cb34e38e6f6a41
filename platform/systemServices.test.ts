/*
 * Tries out the claim on a folder, the start at login and the launching of programs with real
 * files, sockets and processes. What belongs to one system is either left out elsewhere or
 * imitated: the Windows registry is a shell script named `reg` that is found first in PATH while
 * `process.platform` claims to be win32. Settings and folders are temporary, and each test undoes
 * its own changes to the environment.
 */
import { spawnSync } from 'node:child_process'
import { mkdir, mkdtemp, readdir, readFile, rm, stat, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { dirname, join } from 'node:path'
import { expect, test, vi } from 'vitest'
import { claimFolder } from './singleInstance'
import { launchDetached, loginItem, openInSystemBrowser } from './systemServices'

test('a second claim of a folder brings the first holder forward, or waits for it to end', async () => {
  // Longer than the name of a socket may be.
  const folder = join(await mkdtemp(join(tmpdir(), 'claim-')), 'x'.repeat(120))
  // Its result is the holder's answer: true sends 'ok' and makes the second claim give `null`,
  // false leaves the caller waiting.
  const comeForward = vi.fn(() => true)
  const release = await claimFolder(folder, comeForward)
  expect(await claimFolder(folder, vi.fn())).toBeNull()
  expect(comeForward).toHaveBeenCalledOnce()

  // From here on the holder acts as one that is ending. It does not answer, so the next claim
  // hangs until `release` destroys the connection; an end without 'ok' counts as no holder, and
  // the claim tries again.
  comeForward.mockReturnValue(false)
  const next = claimFolder(folder, vi.fn())
  // Releasing before the second question has arrived would not test the waiting.
  await vi.waitFor(() => expect(comeForward).toHaveBeenCalledTimes(2), 10_000)
  release?.()
  expect(await next).toBeTypeOf('function')
  ;(await next)?.()
  // The claimed folder lies one level below the temporary one.
  await rm(dirname(folder), { recursive: true })
})

test.runIf(process.platform === 'linux')(
  'after a killed application one of two starts takes its place, where nobody else may enter',
  async () => {
    const folder = await mkdtemp(join(tmpdir(), 'claim-'))
    // What a killed application leaves behind.
    const place = join(folder, 'instance')
    // Open to others on purpose: creating the folder again would leave its rights alone, so the
    // claim has to tighten them itself.
    await mkdir(place, { mode: 0o755 })
    // SIGKILL leaves no time to clean up, so the socket's file stays behind with nobody listening.
    const listen = `require('net').createServer().listen('${place}/current', () => process.kill(process.pid, 'SIGKILL'))`
    spawnSync(process.execPath, ['-e', listen])
    const claims = await Promise.all([claimFolder(folder, () => true), claimFolder(folder, () => true)])
    // Exactly one may give way. Two would leave the folder without a holder, none would mean two
    // holders.
    expect(claims.filter((release) => release === null)).toHaveLength(1)
    expect((await stat(place)).mode & 0o777).toBe(0o700)
    for (const release of claims) release?.()
    // Neither the shared name nor the random names used on the way may remain.
    expect(await readdir(place)).toEqual([])
    await rm(folder, { recursive: true })
  },
)

test.runIf(process.platform === 'linux')('start at login is switched on for exactly this command', async () => {
  const folder = await mkdtemp(join(tmpdir(), 'login-'))
  // Keeps the entry out of the real settings of whoever runs the tests.
  vi.stubEnv('XDG_CONFIG_HOME', folder)
  const item = loginItem('My App', ['/usr/bin/node', '/opt/100% "app"/host.js'], '/icon.png')
  expect(await item.read()).toBe(false)
  await item.write(true)
  expect(await item.read()).toBe(true)
  // Same name, other command: the entry has to be compared, not just found.
  expect(await loginItem('My App', ['/elsewhere'], '/icon.png').read()).toBe(false)
  // A percent sign is doubled and a quotation mark gets two backslashes; `String.raw` keeps both
  // as they are in the file.
  expect(await readFile(join(folder, 'autostart', 'my-app.desktop'), 'utf8')).toContain(
    String.raw`Exec="/usr/bin/node" "/opt/100%% \\"app\\"/host.js"`,
  )
  await item.write(false)
  expect(await readdir(join(folder, 'autostart'))).toEqual([])
  vi.unstubAllEnvs()
  await rm(folder, { recursive: true })
})

test.runIf(process.platform === 'linux').each([
  { name: 'entered', approved: 'exit 1', on: true },
  { name: 'switched on again', approved: 'echo "    My App    REG_BINARY    020000000000000000000000"', on: true },
  { name: 'switched off in the task manager', approved: 'echo "    My App    REG_BINARY    0300000084C5"', on: false },
])('on Windows start at login that was $name shows as $on', async ({ approved, on }) => {
  const folder = await mkdtemp(join(tmpdir(), 'registry-'))
  // Prints or fails only if the second argument contains StartupApproved; other calls succeed
  // without output. The first case thus stands for an entry about which the task manager has noted
  // nothing.
  const script = `#!/bin/sh\ncase "$2" in *StartupApproved*) ${approved};; esac\n`
  await writeFile(join(folder, 'reg'), script, { mode: 0o755 })
  vi.stubEnv('PATH', `${folder}:${process.env.PATH}`)
  const system = vi.spyOn(process, 'platform', 'get').mockReturnValue('win32')
  expect(await loginItem('My App', ['app.exe'], '').read()).toBe(on)
  // Put back before the cleaning up, which should see the real platform again.
  system.mockRestore()
  vi.unstubAllEnvs()
  await rm(folder, { recursive: true })
})

test('what cannot be started or must not be opened is reported', async () => {
  // The system's own error code has to reach the caller, even though the program would run
  // detached.
  await expect(launchDetached('/no/such/installer.exe')).rejects.toThrow('ENOENT')
  await expect(openInSystemBrowser('file:///etc/passwd')).rejects.toThrow('not opened')
})
