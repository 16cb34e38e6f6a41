import { useEffect, useEffectEvent } from 'react'

type ShortcutMap = Record<string, (event: KeyboardEvent) => void>
type KeyPress = Pick<KeyboardEvent, 'key' | 'code' | 'ctrlKey' | 'metaKey' | 'shiftKey' | 'altKey'>

/** "ctrl+shift+1": digits and letters by their place on the keyboard, so that an Arabic layout changes nothing. */
export function shortcutKey({ key, code, ctrlKey, metaKey, shiftKey, altKey }: KeyPress): string {
  const physical = /^(?:Digit(\d)|Key([A-Z]))$/.exec(code)
  const name = physical?.[1] ?? physical?.[2] ?? key
  return [(ctrlKey || metaKey) && 'ctrl', shiftKey && 'shift', altKey && 'alt', name.toLowerCase()]
    .filter(Boolean)
    .join('+')
}

/** Runs the shortcuts that no open layer has taken, wherever the focus is. */
export function useGlobalShortcuts(shortcuts: ShortcutMap) {
  const run = useEffectEvent((event: KeyboardEvent) => {
    const pressed = shortcutKey(event)
    if (!Object.hasOwn(shortcuts, pressed)) return
    event.preventDefault()
    // A key held down would open and close the window by turns.
    if (!event.repeat) shortcuts[pressed]?.(event)
  })
  useEffect(() => {
    window.addEventListener('keydown', run)
    return () => window.removeEventListener('keydown', run)
  }, [])
}
