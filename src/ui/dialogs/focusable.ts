/** The elements that a user presses: they make the click sound. */
export const FOCUSABLE_SELECTOR = [
  'button',
  'a[href]',
  'input:not([type="hidden"])',
  'textarea',
  'select',
  '[contenteditable]:not([contenteditable="false"])',
  ...['button', 'tab', 'option', 'checkbox', 'menuitem', 'menuitemcheckbox', 'menuitemradio', 'radio', 'switch'].map(
    (role) => `[role="${role}"]`,
  ),
  'tr[tabindex]',
].join(', ')

const TAB_STOPS = 'a[href], button, input, select, textarea, [tabindex], [contenteditable]'

/** Whether the user can see it: laid out, and in no part that is closed or about to go. */
export const isVisible = (element: Element): boolean =>
  element.checkVisibility({ visibilityProperty: true }) && !element.closest('[aria-hidden="true"], [inert]')

/** Where Tab stops inside the element, in page order. */
export const tabStops = (container: Element): HTMLElement[] =>
  [...container.querySelectorAll<HTMLElement>(TAB_STOPS)].filter(
    (element) => element.tabIndex >= 0 && !element.matches(':disabled') && isVisible(element),
  )
