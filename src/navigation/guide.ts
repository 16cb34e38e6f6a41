import type { WindowId } from '../state/windows'
import type { QuickAction } from './workspacePreferences'

export type GuideStep = {
  title: string
  text: string
  /** The text of the button to point at in the guide's window. */
  button?: string
  /** The label of the field to point at. */
  field?: string
  /** Opens the form in which the step takes place. */
  action?: QuickAction
}
export type Guide = {
  id: string
  window: WindowId
  title: string
  /** Search words between blanks. */
  keywords: string
  steps: GuideStep[]
}

export const defineGuide = (
  id: string,
  window: WindowId,
  title: string,
  keywords: string,
  steps: GuideStep[],
): Guide => ({ id, window, title, keywords, steps })
