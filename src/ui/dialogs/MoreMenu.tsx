import { Ellipsis } from 'lucide-react'
import { IconButton } from '../IconButton'
import { ActionMenu, type ActionMenuItem } from './ActionMenu'

type MoreMenuProps = {
  /** Names the button and the menu: "إجراءات" and what they are for. */
  label: string
  items: readonly ActionMenuItem[]
  disabled?: boolean
  /** Small in a table's row. */
  size?: 'medium' | 'small'
}

/** The actions behind a "…" button. */
export const MoreMenu = ({ label, items, disabled, size = 'small' }: MoreMenuProps) => (
  <ActionMenu
    label={label}
    items={items}
    trigger={(trigger) => (
      <IconButton {...trigger} label={label} size={size} disabled={disabled}>
        <Ellipsis className="i" />
      </IconButton>
    )}
  />
)
