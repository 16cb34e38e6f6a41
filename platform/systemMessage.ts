import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { windowsScript } from './windowsScript'

const SCRIPT = `
[void][System.Windows.Forms.MessageBox]::Show($owner, $env:MESSAGE_TEXT, $env:MESSAGE_TITLE, 'OK', 'Error', 'Button1',
  [System.Windows.Forms.MessageBoxOptions]'RightAlign, RtlReading')`

/** Tells of a fault while the application has no window. Resolves once the user has closed the message. */
export async function showSystemMessage(title: string, text: string): Promise<void> {
  const [program, values] =
    process.platform === 'win32'
      ? windowsScript(SCRIPT)
      : ['zenity', ['--error', '--no-markup', '--width=480', `--title=${title}`, `--text=${text}`]]
  const env = { ...process.env, MESSAGE_TITLE: title, MESSAGE_TEXT: text }
  await once(spawn(program, values, { env, stdio: 'ignore', windowsHide: true }), 'close')
}
