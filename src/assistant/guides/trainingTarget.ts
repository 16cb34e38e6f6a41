import type { Guide, GuideStep } from '../../navigation/guide'
import { isVisible } from '../../ui/dialogs/focusable'
import { normalizeGuideText } from './searchGuides'

const CONTROLS = 'input, select, textarea'

/** The button or field that a step is about, while it is on screen. */
export function findTrainingTarget({ window: id }: Guide, { button, field }: GuideStep): Element | undefined {
  const frame = document.querySelector(`[data-window="${id}"]`)
  if (button) {
    const text = normalizeGuideText(button)
    const buttons = [...(frame?.querySelectorAll('button') ?? [])]
    return buttons.find((element) => isVisible(element) && normalizeGuideText(element.textContent ?? '').includes(text))
  }
  if (!field) return undefined
  // The form lies over the window, whose search field may be named after the same thing.
  const forms = [...document.querySelectorAll('[role="dialog"]:not([data-window])')]
  return [...forms, ...(frame ? [frame] : [])]
    .filter(isVisible)
    .map((container) => findField(container, normalizeGuideText(field)))
    .find((found) => found !== undefined)
}

function findField(container: Element, text: string): Element | undefined {
  const isNamed = (name: string | null | undefined) =>
    normalizeGuideText(name ?? '')
      .trim()
      .startsWith(text)
  const controls = [...container.querySelectorAll(CONTROLS)].filter(isVisible)
  const named = controls.find((control) => isNamed(control.getAttribute('aria-label')))
  if (named) return named
  return [...container.querySelectorAll('label')]
    .filter((label) => isNamed(label.textContent))
    .map((label) => label.querySelector(CONTROLS) ?? (label.htmlFor && document.getElementById(label.htmlFor)))
    .find((control) => control instanceof Element && isVisible(control)) as Element | undefined
}
