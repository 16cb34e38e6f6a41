import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { mkdir, readFile, rm, writeFile } from 'node:fs/promises'
import { homedir } from 'node:os'
import { join } from 'node:path'
import { text } from 'node:stream/consumers'

/** Starts a program that goes on by itself; fails when it can't be started. */
export async function launchDetached(file: string, values: string[] = []): Promise<void> {
  const child = spawn(file, values, { detached: true, stdio: 'ignore', windowsHide: true })
  await once(child, 'spawn')
  child.unref()
}

export async function openInSystemBrowser(url: string): Promise<void> {
  const { protocol, href } = new URL(url)
  if (protocol !== 'http:' && protocol !== 'https:') throw new Error(`${protocol} addresses are not opened`)
  // Not through a command shell, which would read signs of the address as its own.
  if (process.platform === 'win32') await launchDetached('rundll32', ['url.dll,FileProtocolHandler', href])
  else await launchDetached('xdg-open', [href])
}

export type LoginItem = { read(): Promise<boolean>; write(on: boolean): Promise<void> }

/** The command runs whenever the user signs in to the computer. */
export function loginItem(title: string, command: readonly string[], icon: string): LoginItem {
  return process.platform === 'win32' ? registryItem(title, command) : autostartEntry(title, command, icon)
}

function autostartEntry(title: string, command: readonly string[], icon: string): LoginItem {
  const folder = join(process.env.XDG_CONFIG_HOME || join(homedir(), '.config'), 'autostart')
  const file = join(folder, `${title.replaceAll(/[^\w.-]+/g, '-').toLowerCase()}.desktop`)
  const quote = (word: string) =>
    `"${word
      .replaceAll(/["`$\\]/g, '\\$&')
      .replaceAll('\\', '\\\\')
      .replaceAll('%', '%%')}"`
  const entry = [
    '[Desktop Entry]',
    'Type=Application',
    `Name=${title}`,
    `Exec=${command.map(quote).join(' ')}`,
    `Icon=${icon}`,
    '',
  ]
  return {
    read: async () => (await readFile(file, 'utf8').catch(() => '')) === entry.join('\n'),
    async write(on) {
      if (!on) return rm(file, { force: true })
      await mkdir(folder, { recursive: true })
      await writeFile(file, entry.join('\n'))
    },
  }
}

const RUN_KEY = 'HKCU\\Software\\Microsoft\\Windows\\CurrentVersion\\Run'

function registryItem(title: string, command: readonly string[]): LoginItem {
  const line = command.map((word) => `"${word}"`).join(' ')
  async function registry(...values: string[]) {
    const child = spawn('reg', values, { stdio: ['ignore', 'pipe', 'ignore'], windowsHide: true })
    const [output, [code]] = await Promise.all([text(child.stdout), once(child, 'close')])
    return { output, code }
  }
  const read = async () => (await registry('query', RUN_KEY, '/v', title)).output.includes(line)
  return {
    read,
    async write(on) {
      const change = on
        ? ['add', RUN_KEY, '/v', title, '/t', 'REG_SZ', '/d', line, '/f']
        : ['delete', RUN_KEY, '/v', title, '/f']
      if (!on && !(await read())) return
      const { code } = await registry(...change)
      if (code !== 0) throw new Error('the registry refused the start at login')
    },
  }
}
