import type { Geometry } from '../../platform/types'

/** As large as the design asks, as small as the screen demands. */
export function windowGeometry(workArea: { width: number; height: number }): Geometry {
  const width = Math.max(1, Math.floor(workArea.width))
  const height = Math.max(1, Math.floor(workArea.height))
  return {
    width: Math.min(1440, width),
    height: Math.min(900, height),
    minWidth: Math.min(760, width),
    minHeight: Math.min(480, height),
  }
}
