import { existsSync } from 'node:fs'
import { delimiter, join } from 'node:path'

const PROGRAMS = [
  'chromium',
  'chromium-browser',
  'google-chrome-stable',
  'google-chrome',
  'microsoft-edge-stable',
  'microsoft-edge',
]
const LINUX_FOLDERS = ['/usr/bin', '/usr/local/bin', '/opt/google/chrome', '/opt/microsoft/msedge', '/snap/bin']
const WINDOWS_PROGRAMS = ['Microsoft\\Edge\\Application\\msedge.exe', 'Google\\Chrome\\Application\\chrome.exe']

/** The program that draws the windows: the one named in `KESTAV_BROWSER`, else an installed Chromium, Chrome or Edge. */
export function findBrowser(): string | undefined {
  const { KESTAV_BROWSER, PATH = '', LOCALAPPDATA } = process.env
  if (KESTAV_BROWSER) return existsSync(KESTAV_BROWSER) ? KESTAV_BROWSER : undefined
  if (process.platform === 'win32') {
    const folders = [process.env['ProgramFiles(x86)'], process.env.ProgramFiles, LOCALAPPDATA]
    return WINDOWS_PROGRAMS.flatMap((program) => folders.map((folder) => join(folder ?? 'C:\\', program))).find(
      existsSync,
    )
  }
  const folders = [...PATH.split(delimiter).filter(Boolean), ...LINUX_FOLDERS]
  return PROGRAMS.flatMap((program) => folders.map((folder) => join(folder, program))).find(existsSync)
}
