import { LoaderCircle, ScanBarcode, Search, X } from 'lucide-react'
import type { KeyboardEvent, Ref } from 'react'
import { joinClasses } from './classes'
import { IconButton } from './IconButton'

type SearchFieldProps = {
  ref?: Ref<HTMLInputElement>
  value: string
  onChange: (value: string) => void
  /** Also the field's name. */
  placeholder: string
  onSubmit?: (value: string) => void
  busy?: boolean
  /** Says that the field takes a scanner's codes. */
  scanner?: boolean
  className?: string
}

export function SearchField(props: SearchFieldProps) {
  const { ref, value, onChange, placeholder, onSubmit, busy = false, scanner = false, className } = props
  function press(event: KeyboardEvent) {
    if (event.nativeEvent.isComposing) return
    if (event.key === 'Enter' && onSubmit) {
      event.preventDefault()
      onSubmit(value)
    }
    if (event.key === 'Escape' && value) {
      // The next Escape closes the window; this one only empties the field.
      event.preventDefault()
      event.stopPropagation()
      onChange('')
    }
  }
  return (
    <label className={joinClasses('k-search', className)} data-nontransactional>
      {busy ? <LoaderCircle className="i k-spin" /> : <Search className="i" />}
      <input
        ref={ref}
        type="search"
        value={value}
        placeholder={placeholder}
        aria-label={placeholder}
        autoComplete="off"
        spellCheck={false}
        onChange={(event) => onChange(event.target.value)}
        onKeyDown={press}
      />
      {value ? (
        <IconButton label="مسح البحث" size="small" onClick={() => onChange('')}>
          <X className="i s" />
        </IconButton>
      ) : (
        scanner && (
          <span role="img" aria-label="يدعم قارئ الباركود" title="يدعم قارئ الباركود">
            <ScanBarcode className="i" />
          </span>
        )
      )}
    </label>
  )
}
