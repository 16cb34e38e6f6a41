import type { Session } from './protocol'
import type { Geometry, WindowState } from './types'

/** Minimising and restoring give a burst of focus and size events. */
const SETTLE_MS = 50
const RESIZED_MS = 300
/** The window manager takes its time. */
const CHANGE_MS = 1_000

/** Size, place and state of a page's window. */
export type WindowFrame = {
  size: { width: number; height: number }
  state(): Promise<WindowState>
  minimize(): Promise<void>
  toggleMaximize(): Promise<WindowState>
  comeForward(): Promise<void>
  /** A focus, blur or resize event of the page. */
  onEvent(event: string): void
  release(): void
}

/** Gives the window its size and place. The page is still blank then, but it knows the screen. */
export async function placeWindow(
  session: Session,
  geometry: (workArea: { width: number; height: number }) => Geometry,
  onState: (state: WindowState) => void = () => {},
): Promise<WindowFrame> {
  const screen =
    '({ left: screen.availLeft, top: screen.availTop, width: screen.availWidth, height: screen.availHeight })'
  const { result } = await session.send('Runtime.evaluate', { expression: screen, returnByValue: true })
  const { left, top, ...workArea } = result.value
  const { width, height, minWidth, minHeight } = geometry(workArea)

  // Asked anew every time: the page can move to another window.
  const read = () => session.send('Browser.getWindowForTarget')
  const readBounds = async () => (await read()).bounds
  const setBounds = async (bounds: Awaited<ReturnType<typeof readBounds>>) =>
    session.send('Browser.setWindowBounds', { windowId: (await read()).windowId, bounds })
  await setBounds({
    left: left + Math.floor((workArea.width - width) / 2),
    top: top + Math.floor((workArea.height - height) / 2),
    width,
    height,
  })

  let isFocused = false
  let last: WindowState = { maximized: false, focused: false }
  let settling: NodeJS.Timeout | undefined
  let resizing: NodeJS.Timeout | undefined

  async function state(): Promise<WindowState> {
    const { windowState } = await readBounds()
    // A minimised window comes back as it was.
    const maximized = windowState === 'minimized' ? last.maximized : windowState === 'maximized'
    return { maximized, focused: isFocused }
  }
  async function tellChange() {
    const current = await state()
    if (current.maximized === last.maximized && current.focused === last.focused) return
    last = current
    onState(current)
  }
  /** The browser knows no smallest size, so a window that ends below it is set back. */
  async function keepMinimum() {
    const { windowState, width = 0, height = 0 } = await readBounds()
    if (windowState !== 'normal' || (width >= minWidth && height >= minHeight)) return
    await setBounds({ width: Math.max(width, minWidth), height: Math.max(height, minHeight) })
  }
  function tellSoon() {
    clearTimeout(settling)
    settling = soon(tellChange, SETTLE_MS)
  }
  const soon = (task: () => Promise<void>, ms: number) => setTimeout(() => void task().catch(() => {}), ms)

  return {
    size: { width, height },
    state,
    async minimize() {
      await setBounds({ windowState: 'minimized' })
    },
    async toggleMaximize() {
      const windowState = (await state()).maximized ? 'normal' : 'maximized'
      await setBounds({ windowState })
      const deadline = Date.now() + CHANGE_MS
      while ((await readBounds()).windowState !== windowState && Date.now() < deadline);
      tellSoon()
      return state()
    },
    async comeForward() {
      if ((await readBounds()).windowState === 'minimized') await setBounds({ windowState: 'normal' })
      await session.send('Page.bringToFront')
    },
    onEvent(event) {
      if (event === 'focus' || event === 'blur') isFocused = event === 'focus'
      tellSoon()
      if (event !== 'resize') return
      clearTimeout(resizing)
      resizing = soon(keepMinimum, RESIZED_MS)
    },
    release() {
      clearTimeout(settling)
      clearTimeout(resizing)
    },
  }
}
