import { useKeyLayer } from '../../ui/keys/keyLayers'

/** Ctrl+Enter sends the form of the uppermost drawer; held down, it sends once. */
export const useDrawerSubmitKey = (enabled: boolean, submit: () => void) =>
  useKeyLayer('drawer', true, (event) => {
    if (event.key !== 'Enter' || !(event.ctrlKey || event.metaKey)) return 'below'
    if (enabled && !event.repeat) submit()
    return 'taken'
  })
