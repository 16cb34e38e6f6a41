import { type ReactNode, type RefObject, useEffect, useLayoutEffect, useRef, useState } from 'react'
import { joinClasses } from '../classes'
import type { Icon } from '../icon'
import { useKeyLayer } from '../keys/keyLayers'
import { pressedOnce } from '../keys/pressedOnce'
import { itemByArrow, UP_AND_DOWN } from '../lists/arrowKeys'
import { LEAVING, Presence, useLeaving } from '../Presence'
import { Overlay } from './Overlay'
import { usePressOutside } from './pressOutside'

const ACTION_MENU_WIDTH = 220
const ITEM_HEIGHT = 42
const PADDING = 12
const GAP = 6
const LEAST_MARGIN = 8

export type ActionMenuItem = {
  id: string
  label: string
  icon: Icon
  disabled?: boolean
  danger?: boolean
  onSelect: () => void
}

/** Belongs on the button that opens the menu. */
type MenuTrigger = {
  ref: RefObject<HTMLButtonElement | null>
  onClick: ReturnType<typeof pressedOnce>
  'aria-expanded': boolean
  'aria-haspopup': 'menu'
}

type ActionMenuProps = { label: string; items: readonly ActionMenuItem[]; trigger: (trigger: MenuTrigger) => ReactNode }

export function ActionMenu({ label, items, trigger }: ActionMenuProps) {
  const button = useRef<HTMLButtonElement>(null)
  const [open, setOpen] = useState(false)
  return (
    <>
      {trigger({
        ref: button,
        onClick: pressedOnce(() => setOpen(!open)),
        'aria-expanded': open,
        'aria-haspopup': 'menu',
      })}
      <Presence open={open}>
        <OpenMenu label={label} items={items} anchor={button} onClose={() => setOpen(false)} />
      </Presence>
    </>
  )
}

type OpenMenuProps = {
  label: string
  items: readonly ActionMenuItem[]
  anchor: RefObject<HTMLElement | null>
  onClose: () => void
}

function OpenMenu({ label, items, anchor, onClose }: OpenMenuProps) {
  const menu = useRef<HTMLDivElement>(null)
  const leaving = useLeaving(menu)
  const enabledItems = () => [...(menu.current?.querySelectorAll<HTMLElement>('button:enabled') ?? [])]

  function closeByKey() {
    anchor.current?.focus({ preventScroll: true })
    onClose()
  }
  useKeyLayer('popover', !leaving, (event) => {
    if (event.key === 'Tab') {
      closeByKey()
      return 'page'
    }
    if (event.key === 'Escape') closeByKey()
    else {
      const next = itemByArrow(event.key, UP_AND_DOWN, enabledItems(), document.activeElement as HTMLElement)
      if (!next) return 'below'
      next.focus()
    }
    return 'taken'
  })
  usePressOutside(menu, anchor, !leaving, onClose)
  useEffect(() => {
    if (leaving) return
    const close = (event: Event) => {
      if (event.target !== menu.current) onClose()
    }
    window.addEventListener('resize', close)
    window.addEventListener('scroll', close, { capture: true, passive: true })
    return () => {
      window.removeEventListener('resize', close)
      window.removeEventListener('scroll', close, { capture: true })
    }
  }, [leaving, onClose])

  const [position, setPosition] = useState({ top: 0, left: 0 })
  useLayoutEffect(() => {
    if (anchor.current) setPosition(placeMenu(anchor.current.getBoundingClientRect(), items.length))
  }, [anchor, items.length])
  useLayoutEffect(() => {
    // A scroll would close the menu again.
    menu.current?.querySelector<HTMLElement>('button:enabled')?.focus({ preventScroll: true })
  }, [])

  return (
    <Overlay>
      {/* biome-ignore lint/a11y/noStaticElementInteractions: a menu, but for the moment in which it goes */}
      <div
        ref={menu}
        dir="rtl"
        className={joinClasses('k-popover k-menu', leaving && 'leaving')}
        style={position}
        // A scan, too, may open something that takes the keyboard.
        onBlur={({ relatedTarget, currentTarget }) => {
          if (relatedTarget && !currentTarget.contains(relatedTarget)) onClose()
        }}
        {...(leaving ? LEAVING : { role: 'menu', 'aria-label': label })}
      >
        {items.map(({ id, label, icon: ItemIcon, disabled, danger, onSelect }) => (
          <button
            key={id}
            type="button"
            role="menuitem"
            disabled={disabled}
            className={danger ? 'danger' : undefined}
            onClick={() => {
              // A dialog that the choice opens gives the focus back to where it was: the menu will be gone.
              closeByKey()
              onSelect()
            }}
          >
            <ItemIcon className="i" />
            {label}
          </button>
        ))}
      </div>
    </Overlay>
  )
}

/** Under the trigger, from its left edge, where there is room; else above it. */
function placeMenu(trigger: Pick<DOMRect, 'top' | 'bottom' | 'left'>, itemCount: number) {
  const height = ITEM_HEIGHT * itemCount + PADDING
  const fitsBelow = trigger.bottom + GAP + height < window.innerHeight
  return {
    top: fitsBelow ? trigger.bottom + GAP : Math.max(trigger.top - GAP - height, LEAST_MARGIN),
    left: Math.max(Math.min(trigger.left, window.innerWidth - ACTION_MENU_WIDTH - LEAST_MARGIN), LEAST_MARGIN),
  }
}
