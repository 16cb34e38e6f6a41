import { useKeyLayer } from './keyLayers'

/** Ctrl+Enter, wherever the focus is, while no other dialog lies over the form. */
export const useSubmitKey = (submit: () => void) =>
  useKeyLayer('dialog', true, (event) => {
    if (event.key !== 'Enter' || !(event.ctrlKey || event.metaKey)) return 'below'
    if (!event.repeat) submit()
    return 'taken'
  })
