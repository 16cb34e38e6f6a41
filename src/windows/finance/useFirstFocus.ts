import { useEffect, useRef } from 'react'

/** A form that somebody asked for takes the keyboard at its first field. */
export function useFirstFocus<Form extends HTMLElement>(wanted = true) {
  const form = useRef<Form>(null)
  useEffect(() => {
    if (wanted) form.current?.querySelector<HTMLElement>('input:enabled, select:enabled, textarea:enabled')?.focus()
  }, [wanted])
  return form
}
