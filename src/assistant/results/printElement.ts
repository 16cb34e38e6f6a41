/** Prints one element without the rest of the page. */
export function printElement(element: HTMLElement): void {
  const unmark = () => {
    element.classList.remove('assistant-print-target')
    document.body.classList.remove('assistant-printing')
    window.removeEventListener('afterprint', unmark)
  }
  element.classList.add('assistant-print-target')
  document.body.classList.add('assistant-printing')
  window.addEventListener('afterprint', unmark)
  try {
    window.print()
  } catch (error) {
    unmark()
    throw error
  }
}
