import { LoaderCircle, ScanBarcode, Search, X } from 'lucide-react'
import type { ComponentProps, KeyboardEvent, ReactNode } from 'react'
import { NO_DRAFT } from '../../marks'
import { joinClasses } from '../classes'
import { IconButton } from '../IconButton'
import type { Icon } from '../icon'

type SearchFieldProps = Omit<ComponentProps<'input'>, 'value' | 'onChange' | 'onSubmit' | 'type'> & {
  value: string
  onChange: (value: string) => void
  placeholder: string
  /** The field's name; the placeholder unless given. */
  label?: string
  onSubmit?: (value: string) => void
  busy?: boolean
  /** Says that the field takes a scanner's codes. */
  scanner?: boolean
  /** What is searched for, in place of the magnifying glass. */
  icon?: Icon
  /** Stands at the end while the field is empty, such as the key that leads to it. */
  children?: ReactNode
}

export function SearchField(props: SearchFieldProps) {
  const {
    value,
    onChange,
    placeholder,
    label = placeholder,
    onSubmit,
    busy = false,
    scanner = false,
    icon: FieldIcon = Search,
    children,
    className,
    onKeyDown,
    ...input
  } = props
  function press(event: KeyboardEvent<HTMLInputElement>) {
    onKeyDown?.(event)
    if (event.nativeEvent.isComposing || event.defaultPrevented) return
    // With Ctrl it belongs to the form or the till around the field.
    if (event.key === 'Enter' && !event.ctrlKey && !event.metaKey && onSubmit) {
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
    <label className={joinClasses('k-search', className)} {...NO_DRAFT}>
      {busy ? <LoaderCircle className="i k-spin" /> : <FieldIcon className="i" />}
      <input
        autoComplete="off"
        spellCheck={false}
        // The host refuses a longer text.
        maxLength={500}
        {...input}
        type="search"
        value={value}
        placeholder={placeholder}
        aria-label={label}
        onChange={(event) => onChange(event.target.value)}
        onKeyDown={press}
      />
      {value ? (
        <IconButton label="مسح البحث" size="small" onClick={() => onChange('')}>
          <X className="i s" />
        </IconButton>
      ) : (
        <>
          {children}
          {scanner && (
            <span role="img" aria-label="يدعم قارئ الباركود" title="يدعم قارئ الباركود">
              <ScanBarcode className="i" />
            </span>
          )}
        </>
      )}
    </label>
  )
}
