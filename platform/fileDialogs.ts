import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { existsSync } from 'node:fs'
import { homedir } from 'node:os'
import { extname, join } from 'node:path'
import { text } from 'node:stream/consumers'
import { chooseInBrowser, saveInBrowser } from './browserFileDialogs'
import type { BrowserProcess } from './browserProcess'
import type { MainPage } from './mainWindow'
import type { Dialogs, FileFilter } from './types'
import { windowsScript } from './windowsScript'

type Choice = { title: string; defaultName?: string; filter: FileFilter }

/** The system's own dialogs; the browser's, which bear no title of ours, where the system offers us none. */
export function fileDialogs(browser: BrowserProcess, main: MainPage): Pick<Dialogs, 'save' | 'open'> {
  return {
    async save(options) {
      const path = await askSystem(options)
      return path === undefined
        ? saveInBrowser(browser, main, options.defaultName)
        : withExtension(path, options.filter)
    },
    async open(options) {
      const path = await askSystem(options)
      return path === undefined ? chooseInBrowser(main, options.filter) : path
    },
  }
}

/** The chosen path, `null` after a cancelled dialog, `undefined` when the system has no dialog for us. */
async function askSystem(choice: Choice): Promise<string | null | undefined> {
  const [program, values, environment] = process.platform === 'win32' ? windowsDialog(choice) : linuxDialog(choice)
  const child = spawn(program, values, {
    env: { ...process.env, ...environment },
    stdio: ['ignore', 'pipe', 'ignore'],
    windowsHide: true,
  })
  try {
    const [output, [code]] = await Promise.all([text(child.stdout), once(child, 'close')])
    const path = output.replace(/\r?\n$/, '')
    if (code === 0 && path) return path
    return code === 0 || code === 1 ? null : undefined
  } catch {
    return undefined
  }
}

function linuxDialog({ title, defaultName, filter }: Choice): [string, string[], NodeJS.ProcessEnv] {
  const documents = join(homedir(), 'Documents')
  const folder = existsSync(documents) ? documents : homedir()
  const patterns = filter.extensions.map((extension) => `*.${extension}`).join(' ')
  const target =
    defaultName === undefined
      ? [`--filename=${folder}/`]
      : ['--save', '--confirm-overwrite', `--filename=${join(folder, defaultName)}`]
  return [
    'zenity',
    ['--file-selection', `--title=${title}`, ...target, `--file-filter=${filter.name} | ${patterns}`],
    {},
  ]
}

const WINDOWS_SCRIPT = `
$dialog = New-Object "System.Windows.Forms.$env:DIALOG_KIND"
$dialog.Title = $env:DIALOG_TITLE
$dialog.Filter = $env:DIALOG_FILTER
$dialog.FileName = $env:DIALOG_NAME
if ($dialog.ShowDialog($owner) -ne 'OK') { exit 1 }
[Console]::Write($dialog.FileName)`

function windowsDialog({ title, defaultName, filter }: Choice): [string, string[], NodeJS.ProcessEnv] {
  const patterns = filter.extensions.map((extension) => `*.${extension}`).join(';')
  return [
    ...windowsScript(WINDOWS_SCRIPT),
    {
      DIALOG_KIND: defaultName === undefined ? 'OpenFileDialog' : 'SaveFileDialog',
      DIALOG_TITLE: title,
      DIALOG_NAME: defaultName ?? '',
      DIALOG_FILTER: `${filter.name}|${patterns}`,
    },
  ]
}

/** A name typed without its extension gets one, unless that would overwrite a file that the user was not asked about. */
function withExtension(path: string | null, { extensions }: FileFilter): string | null {
  const full = `${path}.${extensions[0]}`
  return path === null || extname(path) || existsSync(full) ? path : full
}
