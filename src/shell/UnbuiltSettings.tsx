import { Hourglass } from 'lucide-react'

/** Stands where a section is still to come. */
export const UnbuiltSettings = () => (
  <div className="k-panel k-state">
    <Hourglass className="i" />
    <b>هذا القسم غير متوفر في هذه النسخة بعد</b>
  </div>
)
