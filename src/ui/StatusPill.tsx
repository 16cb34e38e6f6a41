import type { Tone } from './tones'

export const StatusPill = ({ label, tone }: { label: string; tone: Tone }) => (
  <span className="k-pill" data-tone={tone}>
    {label}
  </span>
)
