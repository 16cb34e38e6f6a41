import { type ComponentProps, useRef } from 'react'

type FileButtonProps = Omit<ComponentProps<'button'>, 'onClick' | 'type' | 'ref'> & {
  /** Media types or endings, as a file input takes them. */
  accept: string
  onFile: (file: File) => void
}

/** A button that lets the user choose one file. */
export function FileButton({ accept, onFile, className = 'k-btn', ...button }: FileButtonProps) {
  const input = useRef<HTMLInputElement>(null)
  return (
    <>
      <button {...button} type="button" className={className} onClick={() => input.current?.click()} />
      <input
        ref={input}
        type="file"
        hidden
        accept={accept}
        onChange={(event) => {
          const file = event.target.files?.[0]
          // Otherwise the same file could not be chosen again after a failure.
          event.target.value = ''
          if (file) onFile(file)
        }}
      />
    </>
  )
}
