/** Selects the field's content in the next frame, unless the user has left it or typed by then. */
export function selectIfUnchanged(input: HTMLInputElement, text: string): void {
  requestAnimationFrame(() => {
    if (document.activeElement === input && input.value === text) input.select()
  })
}
