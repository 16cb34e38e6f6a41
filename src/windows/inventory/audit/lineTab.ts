import type { AuditLine, AuditSession } from '../../../../shared/inventoryAudit'
import type { Permission } from '../../../../shared/session'
import type { AskedCommand, WhenDone } from './useAuditCommands'

export type LineDetailsProps = {
  scope: string
  serverUrl: string | null
  session: AuditSession
  line: AuditLine
  can: (permission: Permission) => boolean
  busy: boolean
  commandError: string | null
  onCommand: (command: AskedCommand, done?: WhenDone) => void
  onClose: () => void
  /** Reasons that were typed and not sent, by line: they outlive the sheet. */
  reasons: Map<number, string>
}

/** What the tabs of a line share. One text is the reason for whatever is decided next. */
export type LineTab = LineDetailsProps & { reason: string; onReason: (reason: string) => void }

/** The key where the session does not know the place. */
export const locationName = ({ locations }: AuditSession, key: string): string =>
  locations.find((location) => location.key === key)?.name ?? key
