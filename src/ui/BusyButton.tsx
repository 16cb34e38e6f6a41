import { LoaderCircle } from 'lucide-react'
import { type ComponentProps, useLayoutEffect, useRef } from 'react'

type BusyButtonProps = Omit<ComponentProps<'button'>, 'ref'> & { busy: boolean; busyLabel?: string }

/** A button that cannot be pressed while its action runs, and says so. */
export function BusyButton({
  busy,
  busyLabel = 'جارٍ التنفيذ…',
  disabled,
  children,
  type = 'button',
  ...button
}: BusyButtonProps) {
  const element = useRef<HTMLButtonElement>(null)
  const hadFocus = useRef(false)
  useLayoutEffect(() => {
    if (busy) hadFocus.current = document.activeElement === element.current
    // A disabled button loses the focus; after a failure the user goes on from where they were.
    else if (hadFocus.current && document.activeElement === document.body) element.current?.focus()
  }, [busy])
  return (
    <button {...button} ref={element} type={type} disabled={disabled || busy} aria-busy={busy}>
      {busy ? (
        <>
          <LoaderCircle className="i k-spin" />
          {busyLabel}
        </>
      ) : (
        children
      )}
    </button>
  )
}
