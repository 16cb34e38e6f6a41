/**
 * How to run a script that shows one of Windows' own dialogs. `$owner` is an unseen window: it holds the dialog in front,
 * and takes upon itself that Windows hides the first window of a program started without one. Texts come through the
 * environment, so that none of them is read as a part of the script.
 */
export function windowsScript(script: string): [program: string, values: string[]] {
  const whole = `try {
Add-Type -AssemblyName System.Windows.Forms
[Console]::OutputEncoding = New-Object System.Text.UTF8Encoding $false
$owner = New-Object System.Windows.Forms.Form -Property @{ TopMost = $true; ShowInTaskbar = $false; Opacity = 0 }
$owner.Show()
${script}
} catch { exit 2 }`
  const encoded = Buffer.from(whole, 'utf16le').toString('base64')
  return ['powershell.exe', ['-NoProfile', '-NonInteractive', '-Sta', '-EncodedCommand', encoded]]
}
