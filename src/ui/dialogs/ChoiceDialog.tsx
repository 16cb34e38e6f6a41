import { Check } from 'lucide-react'
import { useState } from 'react'
import { BusyButton } from '../BusyButton'
import { RadioGroup, type RadioOption } from '../fields/RadioGroup'
import { Sentence } from '../Sentence'
import { ModalDialog } from './ModalDialog'

export type Choice<Value> = RadioOption<Value> & { hint?: string }

type ChoiceDialogProps<Value> = {
  open: boolean
  title: string
  description?: string
  options: readonly Choice<Value>[]
  confirmLabel: string
  busy: boolean
  onConfirm: (value: Value) => void
  onClose: () => void
}

/** Asks for one option of a short list. */
export function ChoiceDialog<Value extends string | number>({ open, ...props }: ChoiceDialogProps<Value>) {
  const { title, description, options, confirmLabel, busy, onConfirm, onClose } = props
  const [chosen, setChosen] = useState<Value | null>(null)
  const [wasOpen, setWasOpen] = useState(open)
  if (open !== wasOpen) {
    setWasOpen(open)
    if (open) setChosen(null)
  }
  const confirm = () => {
    if (chosen !== null && !busy) onConfirm(chosen)
  }
  return (
    <ModalDialog
      open={open}
      title={title}
      onClose={onClose}
      footer={
        <>
          <button type="button" className="k-btn" onClick={onClose}>
            تراجع
          </button>
          <BusyButton className="k-btn primary" busy={busy} disabled={chosen === null} onClick={confirm}>
            {confirmLabel}
          </BusyButton>
        </>
      }
    >
      {description && (
        <p>
          <Sentence text={description} />
        </p>
      )}
      {options.length === 0 ? (
        <p>لا توجد خيارات</p>
      ) : (
        <RadioGroup
          label={title}
          value={chosen}
          options={options}
          onChange={setChosen}
          onConfirm={confirm}
          className="k-options"
        >
          {({ label, hint }, checked) => (
            <>
              <span className="mark">{checked && <Check className="i" />}</span>
              <span className="k-grow">{label}</span>
              {hint && <small>{hint}</small>}
            </>
          )}
        </RadioGroup>
      )}
    </ModalDialog>
  )
}
