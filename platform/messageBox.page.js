/** Shows a question over the page and gives the index of the chosen button. The page can neither read nor answer it. */
export default function showMessageBox({ kind, message, detail, buttons, defaultId, cancelId }) {
  const host = document.createElement('div')
  const root = host.attachShadow({ mode: 'closed' })
  const make = (tag, text, className = '') => {
    const element = document.createElement(tag)
    element.textContent = text
    element.className = className
    return element
  }

  const dialog = make('dialog', '')
  dialog.dir = 'rtl'
  dialog.setAttribute('role', 'alertdialog')
  const footer = make('footer', '')
  const tone = kind === 'warning' ? 'danger' : 'primary'
  const choices = buttons.map((label, index) =>
    make('button', label, index === cancelId && buttons.length > 1 ? '' : tone),
  )
  // The way back stands first, the deed at the end.
  const order = [...choices].sort((a, b) => Number(b === choices[cancelId]) - Number(a === choices[cancelId]))
  footer.append(...order)
  dialog.append(make('h2', message), ...(detail ? [make('p', detail)] : []), footer)
  root.append(make('style', STYLES), dialog)
  // A click in the box is no click beside the page's own popovers.
  for (const type of ['pointerdown', 'mousedown', 'click', 'focusin']) {
    host.addEventListener(type, (event) => event.stopPropagation())
  }

  // Another box that was over this one gives the focus back to what it found, which is the host.
  host.focus = () => choices[defaultId].focus({ focusVisible: true })
  const focused = document.activeElement
  document.documentElement.append(host)
  dialog.showModal()
  host.focus()
  globalThis.openMessageBoxes = (globalThis.openMessageBoxes ?? 0) + 1
  return new Promise((resolve) => {
    const answer = (index) => {
      watcher.disconnect()
      globalThis.openMessageBoxes--
      host.remove()
      focused?.focus?.()
      resolve(index)
    }
    // A script of the page can take the box away, and nobody could answer it any more.
    const watcher = new MutationObserver(() => dialog.matches(':modal') || answer(cancelId))
    watcher.observe(document, { childList: true, subtree: true })
    choices.forEach((button, index) => {
      button.addEventListener('click', () => answer(index))
    })
    // Escape closes a dialog.
    dialog.addEventListener('close', () => answer(cancelId))
  })
}

// The page's design tokens, written out: the box also stands where the page's styles are gone.
const STYLES = `
  dialog {
    width: 420px; max-width: calc(100% - 40px); max-height: 90vh; box-sizing: border-box; overflow: auto;
    padding: 20px 22px 18px; border: 0; border-radius: 16px; background: #ffffff; color: #1f1b2e;
    box-shadow: 0 0 0 1px rgb(45 32 82 / .08), 0 28px 72px -16px rgb(35 22 62 / .42);
    font: 400 14px/24px "Inter Variable", "IBM Plex Sans Arabic", "Segoe UI", Tahoma, sans-serif;
    app-region: no-drag; user-select: text; white-space: pre-line; overflow-wrap: anywhere;
  }
  dialog::backdrop { background: rgb(38 28 58 / .30); }
  h2 { margin: 0; font-size: 16px; line-height: 26px; font-weight: 700; }
  p { margin: 6px 0 0; color: #544f69; }
  footer { display: flex; justify-content: flex-end; flex-wrap: wrap; gap: 8px; margin-top: 20px; }
  button {
    height: 36px; padding: 0 13px; border: 0; border-radius: 9px; cursor: default; white-space: nowrap;
    font: inherit; font-size: 13px; font-weight: 500; color: inherit; background: #ffffff;
    box-shadow: inset 0 0 0 1px #cfcdde, 0 1px 2px rgb(45 32 82 / .05);
  }
  button:hover { background: #f7f6fd; box-shadow: inset 0 0 0 1px #b9b3d9; }
  button:focus { outline: 2px solid #5746b2; outline-offset: 2px; }
  .primary, .danger { color: #ffffff; font-weight: 600; box-shadow: none; }
  .primary { background: #7d1d3c; } .primary:hover { background: #6b1632; box-shadow: none; }
  .danger { background: #c4321c; } .danger:hover { background: #ab2915; box-shadow: none; }
`
