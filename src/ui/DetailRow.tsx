import type { ReactNode } from 'react'
import { Sentence } from './Sentence'

export const DetailRow = ({ label, value }: { label: ReactNode; value: ReactNode }) => (
  <div className="k-detail">
    <span>
      <Sentence text={label} />
    </span>
    <span>
      <Sentence text={value} />
    </span>
  </div>
)
