import { useRef, useState } from 'react'
import { Popover } from './dialogs/Popover'

/** A small "?" that explains a feature. */
export function FeatureExplainer({ text, label = 'شرح الميزة' }: { text: string; label?: string }) {
  const button = useRef<HTMLButtonElement>(null)
  const [open, setOpen] = useState(false)
  return (
    <>
      <button
        ref={button}
        type="button"
        className="k-q"
        aria-label={label}
        title={label}
        aria-expanded={open}
        onClick={() => setOpen(!open)}
      >
        ?
      </button>
      <Popover open={open} onClose={() => setOpen(false)} anchor={button} label={label} width={280}>
        <p role="note" className="k-explain">
          {text}
        </p>
      </Popover>
    </>
  )
}
