/** A keyboard key on the button or in the field that it stands for. Read out, it would only disturb their names. */
export const KeyCap = ({ text }: { text: string }) => (
  <span className="k-key" aria-hidden="true">
    {text}
  </span>
)
