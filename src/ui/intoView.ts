/** Also as a `ref`: what a press has added or said below the visible part comes into view. */
export function intoView(element: Element | null): void {
  element?.scrollIntoView({ block: 'nearest' })
}
