import { CircleAlert, RefreshCw } from 'lucide-react'
import { Sentence } from './Sentence'

/** Stands in a panel whose content could not be read. */
export const FailedState = ({ message, onRetry }: { message: string; onRetry?: () => void }) => (
  <div className="k-state failed" role="alert">
    <CircleAlert className="i" />
    <b>
      <Sentence text={message} />
    </b>
    {onRetry && (
      <button type="button" className="k-btn" onClick={onRetry}>
        <RefreshCw className="i" />
        إعادة المحاولة
      </button>
    )}
  </div>
)
