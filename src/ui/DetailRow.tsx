import type { ReactNode } from 'react'

export const DetailRow = ({ label, value }: { label: ReactNode; value: ReactNode }) => (
  <div className="k-detail">
    <span>{label}</span>
    <span>{value}</span>
  </div>
)
