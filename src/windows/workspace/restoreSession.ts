import { navigateTo } from '../../navigation/navigateTo'
import type { NavigationTarget } from '../../navigation/navigationTarget'
import { WindowStore } from '../../state/windows'

/** Opens these places again, newest first in the list: the newest ends up in front, the others wait in the bar. */
export function restoreSession(places: readonly NavigationTarget[]) {
  // Each opening changes the history that the list came from.
  const [newest, ...older] = [...places]
  for (const place of older.reverse()) {
    navigateTo(place)
    WindowStore.getState().minimize()
  }
  if (newest) navigateTo(newest)
}
