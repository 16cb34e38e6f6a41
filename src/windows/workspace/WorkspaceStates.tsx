import { RefreshCw } from 'lucide-react'
import { useState } from 'react'
import { BusyButton } from '../../ui/BusyButton'

/** What a panel of the home shows in place of its content. */
export const WorkspaceEmpty = ({ text }: { text: string }) => <p className="px-4 py-2 text-ink-faint">{text}</p>

type WorkspaceErrorProps = { onRetry: () => Promise<unknown>; text?: string }

export function WorkspaceError({ onRetry, text = 'تعذر تحميل البيانات' }: WorkspaceErrorProps) {
  const [busy, setBusy] = useState(false)
  async function retry() {
    setBusy(true)
    await onRetry()
    setBusy(false)
  }
  return (
    <div className="flex items-center gap-3 px-4 py-2 text-danger-strong" role="alert">
      {text}
      <BusyButton className="k-btn sm" busy={busy} busyLabel="جارٍ التحميل…" onClick={() => void retry()}>
        <RefreshCw className="i" />
        إعادة المحاولة
      </BusyButton>
    </div>
  )
}

export const WorkspaceSkeleton = () => (
  <div className="flex flex-col gap-3 px-4 py-3" role="status" aria-label="جارٍ التحميل">
    <div className="k-bar w-2/3" />
    <div className="k-bar w-1/2" />
  </div>
)
