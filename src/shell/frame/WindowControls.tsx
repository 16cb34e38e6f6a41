import { Copy, Minus, Square, X } from 'lucide-react'
import { useEffect, useState, useSyncExternalStore } from 'react'
import type { MainWindowState } from '../../../shared/ipc'
import { desktopBridge, isDesktop } from '../../api/bridge'
import { requestSound, unlockAudio } from '../../sounds/player'
import { IconButton } from '../../ui/IconButton'

/** The buttons of the application window, unless the system draws its own into the page. */
export const WindowControls = () => (useSystemControls() ? null : <Controls />)

function Controls() {
  const [state, setState] = useState<MainWindowState>({ maximized: false, focused: true })

  useEffect(() => {
    if (!isDesktop()) return
    const { getState, onState } = desktopBridge().window
    getState().then(setState, (error) => console.warn('[window] state unavailable', error))
    return onState(setState)
  }, [])

  async function control(action: 'minimize' | 'toggleMaximize' | 'close') {
    unlockAudio()
    if (action !== 'toggleMaximize') requestSound('close')
    try {
      const next = await desktopBridge().window[action]()
      if (next) setState(next)
    } catch (error) {
      console.warn('[window] control failed', error)
    }
  }

  return (
    // biome-ignore lint/a11y/useSemanticElements: a fieldset belongs to a form
    <div className="k-winctl" role="group" aria-label="التحكم بنافذة التطبيق">
      <IconButton label="تصغير" onClick={() => void control('minimize')}>
        <Minus className="i s" />
      </IconButton>
      <IconButton label={state.maximized ? 'استعادة' : 'تكبير'} onClick={() => void control('toggleMaximize')}>
        {state.maximized ? <Copy className="i s flip" /> : <Square className="i s" />}
      </IconButton>
      <IconButton label="إغلاق" tone="danger" onClick={() => void control('close')}>
        <X className="i s" />
      </IconButton>
    </div>
  )
}

/** Where the title bar is given to the page, the system's own buttons stay in its corner. */
type WindowControlsOverlay = EventTarget & { visible: boolean }
const overlay = () =>
  (globalThis.navigator as Navigator & { windowControlsOverlay?: WindowControlsOverlay }).windowControlsOverlay

function followOverlay(changed: () => void) {
  overlay()?.addEventListener('geometrychange', changed)
  return () => overlay()?.removeEventListener('geometrychange', changed)
}

const useSystemControls = () => useSyncExternalStore(followOverlay, () => overlay()?.visible ?? false)
