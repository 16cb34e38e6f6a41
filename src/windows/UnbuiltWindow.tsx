import { Hourglass } from 'lucide-react'

/** Stands where a screen is still to come. */
export const UnbuiltWindow = () => (
  <div className="k-frame-body">
    <div className="k-panel k-state flex-1">
      <Hourglass className="i" />
      <b>هذا القسم غير متوفر في هذه النسخة بعد</b>
    </div>
  </div>
)
