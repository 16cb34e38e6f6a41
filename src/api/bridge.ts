import type { Bridge } from '../../shared/channels'

/** An installed host may be older than the page and lack the groups that review saved commands. */
type RecoveryGroup = 'customerRecovery' | 'stockRecovery'
export type DesktopBridge = Omit<Bridge, RecoveryGroup> & Partial<Pick<Bridge, RecoveryGroup>>

declare global {
  var kestavDesktop: DesktopBridge | undefined
}

/** Whether the page runs inside the desktop application; in a plain browser there is no host to ask. */
export const isDesktop = (): boolean => globalThis.kestavDesktop !== undefined

/** The host's operations. Ask `isDesktop` first where the page also works in a plain browser. */
export function desktopBridge(): DesktopBridge {
  if (!globalThis.kestavDesktop) throw new Error('the page runs outside the desktop application')
  return globalThis.kestavDesktop
}
