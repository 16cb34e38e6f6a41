type FormHintProps = {
  /** How to go on by keyboard. */
  hint: string
  /** Why the last attempt failed. */
  refusal: string | null
  /** What is still missing. */
  warning?: string | null
}

/** Stands before the buttons of a form. */
export const FormHint = ({ hint, refusal, warning }: FormHintProps) => (
  <div className="k-grow">
    {(refusal ?? warning) && (
      <p role="alert" className={refusal ? 'k-bad' : 'k-warn'}>
        {refusal ?? warning}
      </p>
    )}
    <p className="text-xs text-ink-faint">{hint}</p>
  </div>
)
