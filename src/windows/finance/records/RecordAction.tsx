import { Printer } from 'lucide-react'
import { IconButton } from '../../../ui/IconButton'

type RecordActionProps = { label: string; look?: string; disabled?: boolean; onClick: () => void }

export const RecordAction = ({ label, look = '', disabled, onClick }: RecordActionProps) => (
  <button type="button" className={`k-btn ${look}`} disabled={disabled} onClick={onClick}>
    {label}
  </button>
)

export const PrintRecord = ({ onClick }: { onClick: () => void }) => (
  <IconButton label="طباعة المستند المالي" onClick={onClick}>
    <Printer className="i" />
  </IconButton>
)
