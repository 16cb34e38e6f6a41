/** As a `ref`: what a press has opened below a long list comes into view. */
export function intoView(element: Element | null): void {
  element?.scrollIntoView({ block: 'nearest' })
}
