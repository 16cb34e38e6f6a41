import { UnbuiltWindow } from '../../UnbuiltWindow'

export type AuditView = 'count' | 'history'

export type AuditWorkspaceProps = {
  serverUrl: string | null
  /** The signed-in context; it belongs into every cache key. */
  scope: string
  initialView?: AuditView
  initialSessionId?: number | null
  /** Whether the products window is the active one. */
  active?: boolean
  /** While busy, the products window keeps its tab. */
  onBusyChange: (busy: boolean) => void
}

export const AuditWorkspace = (_props: AuditWorkspaceProps) => <UnbuiltWindow />
