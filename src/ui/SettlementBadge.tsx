import { FileCheck, FilePen } from 'lucide-react'

/** How far a manifest is settled. */
export function SettlementBadge({ executed, partial = false }: { executed: boolean; partial?: boolean }) {
  if (!executed) return <Badge icon={FilePen} tone="violet" label="مسودة" />
  if (partial) return <Badge icon={FileCheck} tone="warning" label="مسوى جزئياً" />
  return <Badge icon={FileCheck} tone="success" label="معتمد" />
}

const Badge = ({ icon: BadgeIcon, tone, label }: { icon: typeof FilePen; tone: string; label: string }) => (
  <span className="k-pill with-icon" data-tone={tone}>
    <BadgeIcon className="i s" />
    {label}
  </span>
)
