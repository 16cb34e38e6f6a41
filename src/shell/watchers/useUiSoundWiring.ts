import { useEffect } from 'react'
import { requestSound, unlockAudio } from '../../sounds/player'
import { NotificationStore } from '../../state/notifications'
import { ToastStore } from '../../state/toasts'
import { WindowStore } from '../../state/windows'
import { FOCUSABLE_SELECTOR, isVisible } from '../../ui/dialogs/focusable'
import { shortcutKey } from '../frame/shortcuts'
import { createTypingBurstFilter } from './typingBurstFilter'

const SILENT = ':disabled, [aria-disabled="true"], [data-sound="off"]'
const TOGGLES = ':is([role="switch"], [role="radio"], [role="checkbox"], [type="radio"], [type="checkbox"])'
/** Their choice is made in a part of the browser, so that only the change is seen here. */
const PICKERS =
  'select, input:is([type="date"], [type="time"], [type="datetime-local"], [type="color"], [type="file"], [type="range"])'
const OVERLAYS = '[aria-modal="true"], [role="complementary"], [role="menu"]'
const COMMAND_KEYS = ['ctrl+k', 'ctrl+n', 'ctrl+s', 'ctrl+enter', 'f2', 'f3', 'f9']

/** Gives a soft sound to what the user does and to what happens, for the whole page. */
export function useUiSoundWiring() {
  useEffect(() => {
    const stops = [followInput(), followStores(), followOverlays()]
    return () => {
      for (const stop of stops) stop()
    }
  }, [])
}

const closestElement = (target: EventTarget | null, selector: string) =>
  target instanceof Element ? target.closest(selector) : null

function followInput(): () => void {
  const typing = createTypingBurstFilter(() => requestSound('typing'))
  const listeners = new AbortController()
  const options = { capture: true, signal: listeners.signal }

  document.addEventListener('pointerdown', unlockAudio, options)
  document.addEventListener(
    'click',
    ({ target }) => {
      const pressed = closestElement(target, FOCUSABLE_SELECTOR)
      if (pressed && !pressed.closest(SILENT)) requestSound(pressed.matches(TOGGLES) ? 'toggle' : 'click')
    },
    options,
  )
  document.addEventListener(
    'change',
    ({ target }) => {
      if (target instanceof Element && target.matches(PICKERS) && !target.matches(':disabled')) requestSound('toggle')
    },
    options,
  )
  document.addEventListener('submit', () => requestSound('click'), options)
  document.addEventListener('invalid', () => requestSound('warning'), options)
  document.addEventListener('focusout', typing.clear, options)
  window.addEventListener('blur', typing.clear, { signal: listeners.signal })
  window.addEventListener(
    'keydown',
    (event) => {
      unlockAudio()
      typing.key(event)
      if (event.repeat) return
      if (event.key === 'Escape' && document.querySelector(OVERLAYS)) requestSound('close')
      else if (COMMAND_KEYS.includes(shortcutKey(event))) requestSound('click')
    },
    options,
  )
  return () => {
    typing.clear()
    listeners.abort()
  }
}

function followStores(): () => void {
  const stops = [
    WindowStore.subscribe((now, before) => {
      if (now.active !== before.active) requestSound(now.active ? 'open' : 'close')
      else if (now.expanded !== before.expanded) requestSound('open')
    }),
    ToastStore.subscribe((now, before) => {
      const added = now.toasts.find((toast) => !before.toasts.includes(toast))
      if (added) requestSound(added.tone === 'info' ? 'notify' : added.tone)
    }),
    NotificationStore.subscribe((now, before) => {
      const known = new Set(before.items.map((item) => item.id))
      const added = now.items.find((item) => !item.read && !known.has(item.id))
      if (added) requestSound(added.tone === 'warning' ? 'warning' : 'notify')
    }),
  ]
  return () => {
    for (const stop of stops) stop()
  }
}

/** Dialogs, drawers, menus and alerts come from everywhere, so the page itself tells of them. */
function followOverlays(): () => void {
  const visibleOverlays = () => new Set([...document.querySelectorAll(OVERLAYS)].filter(isVisible))
  const alerts = () => document.querySelectorAll('[role="alert"]')
  let overlays = visibleOverlays()
  const met = new WeakSet<Element>(alerts())

  function look() {
    const present = visibleOverlays()
    if ([...present].some((overlay) => !overlays.has(overlay))) requestSound('open')
    else if (present.size < overlays.size) requestSound('close')
    overlays = present
    for (const alert of alerts()) {
      if (met.has(alert)) continue
      met.add(alert)
      if (!alert.closest('[aria-live="polite"]') && isVisible(alert)) requestSound('error')
    }
  }

  // After the next painting: asking what is visible in the middle of a change would make the browser lay out the page twice.
  let waiting = false
  const observer = new MutationObserver(() => {
    if (waiting) return
    waiting = true
    requestAnimationFrame(() =>
      setTimeout(() => {
        waiting = false
        look()
      }),
    )
  })
  observer.observe(document.documentElement, {
    childList: true,
    subtree: true,
    attributes: true,
    attributeFilter: ['aria-hidden'],
  })
  return () => observer.disconnect()
}
