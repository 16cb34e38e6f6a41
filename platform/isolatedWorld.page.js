/**
 * Runs in a script world of its own beside the page: the page shares the document and its events with it, but reaches
 * neither its variables nor the functions that lead to the host: `call`, `callPiece`, `callEnd` and `report`.
 */
export default function connectPage({ developerTools, longestPiece }) {
  if (window !== window.top) return

  addEventListener(
    'desktop-port',
    ({ ports: [port] }) => {
      let uploads = Promise.resolve()
      port.onmessage = ({ data }) => {
        if (typeof data !== 'string') return
        if (data.length <= longestPiece) call(data)
        else uploads = uploads.then(() => upload(data))
      }
      // A photo in one piece would keep the page from its frames; short calls go past it.
      async function upload(text) {
        let start = 0
        for (; text.length - start > longestPiece; start += longestPiece) {
          callPiece(text.slice(start, start + longestPiece))
          await new Promise((resolve) => setTimeout(resolve))
        }
        callEnd(text.slice(start))
      }
      let pieces = []
      globalThis.receive = (piece, isLast) => {
        pieces.push(piece)
        if (!isLast) return
        port.postMessage(pieces.join(''))
        pieces = []
      }
    },
    { once: true },
  )

  for (const type of ['focus', 'blur', 'resize', 'beforeprint', 'afterprint']) {
    addEventListener(type, ({ target }) => target === window && report(type))
  }
  addEventListener('click', ({ isTrusted }) => isTrusted && report('click'), true)
  report(document.hasFocus() ? 'focus' : 'blur')
  document.addEventListener('visibilitychange', () => report(document.visibilityState))
  // The menu beside the window's buttons offers to move the page into a tab.
  matchMedia('(display-mode: browser)').addEventListener('change', ({ matches }) => matches && report('tab'))
  // The browser then asks before it closes or reloads the page; the host answers in the user's place.
  addEventListener('beforeunload', (event) => {
    event.preventDefault()
    event.returnValue = ''
  })

  // The browser's own keys are recognised by their place: under an Arabic layout the letters differ, the keys do not.
  const always = /^(F[1367]|F1[01]|Browser\w+)$/
  const withControl = /^(Key[BDEFGHJKLNOPSTUW]|Equal|Minus|Digit0|Numpad(Add|Subtract|0)|F4)$/
  const withControlAndShift = /^(Key[ABDMNOPTW]|Delete)$/
  const withAlt = /^(Arrow(Left|Right)|Home|Key[DEF])$/
  const ofDevelopers = ({ code, ctrlKey, shiftKey }) =>
    code === 'F5' || code === 'F12' || (ctrlKey && (code === 'KeyR' || (shiftKey && /^Key[CIJ]$/.test(code))))
  const belongsToBrowser = (event) =>
    // The key that types third signs counts as both Control and Alt.
    !event.getModifierState('AltGraph') &&
    (always.test(event.code) ||
      (event.ctrlKey && (event.shiftKey ? withControlAndShift : withControl).test(event.code)) ||
      (event.altKey && withAlt.test(event.code)) ||
      (event.shiftKey && event.code === 'Escape') ||
      (!developerTools && ofDevelopers(event)))
  addEventListener('keydown', (event) => belongsToBrowser(event) && event.preventDefault(), true)
  // While a message box stands, no key reaches the page's shortcuts: these listeners come before all of the page's.
  const guardKeys = (event) => globalThis.openMessageBoxes && event.stopImmediatePropagation()
  for (const type of ['keydown', 'keypress', 'keyup']) addEventListener(type, guardKeys, true)
  addEventListener('wheel', (event) => event.ctrlKey && event.preventDefault(), { capture: true, passive: false })
  if (!developerTools) addEventListener('contextmenu', (event) => event.preventDefault(), true)
}
