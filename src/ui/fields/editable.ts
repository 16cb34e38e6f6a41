/**
 * Whether keys pressed there belong to a field, which a scanner's code must not be taken from. One that has just been
 * switched off may keep the focus until the page is next drawn.
 */
export const isEditable = (target: EventTarget | null): boolean =>
  target instanceof HTMLElement && (target.isContentEditable || target.matches(':is(input, textarea, select):enabled'))

const PRESSED_BY_ENTER =
  'select, :is([type="checkbox"], [type="radio"], [type="button"], [type="submit"], [type="file"])'

/** Whether the user types text there. */
export const isTextField = (target: EventTarget | null): boolean =>
  isEditable(target) && !(target as HTMLElement).matches(PRESSED_BY_ENTER)
