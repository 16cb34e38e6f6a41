import { RefreshCw } from 'lucide-react'

/** What a panel of the home shows in place of its content. */
export const WorkspaceEmpty = ({ text }: { text: string }) => <p className="px-4 py-2 text-ink-faint">{text}</p>

type WorkspaceErrorProps = { onRetry: () => void; text?: string }

export const WorkspaceError = ({ onRetry, text = 'تعذر تحميل البيانات' }: WorkspaceErrorProps) => (
  <div className="flex items-center gap-3 px-4 py-2 text-danger-strong" role="alert">
    {text}
    <button type="button" className="k-btn sm" onClick={onRetry}>
      <RefreshCw className="i" />
      إعادة المحاولة
    </button>
  </div>
)

export const WorkspaceSkeleton = () => (
  <div className="flex flex-col gap-3 px-4 py-3" role="status" aria-label="جارٍ التحميل">
    <div className="k-bar w-2/3" />
    <div className="k-bar w-1/2" />
  </div>
)
