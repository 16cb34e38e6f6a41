import { ChevronLeft, Star } from 'lucide-react'
import { WindowStore } from '../../state/windows'
import { NavigationStore, toggleFavorite } from './navigationStore'
import type { NavigationItem } from './navigationTree'

type LauncherRowProps = {
  item: NavigationItem
  rowId: string
  highlighted: boolean
  onOpen: () => void
  onHover: () => void
}

/** One page. The focus stays in the search field, so neither of its buttons is reached with Tab. */
export function LauncherRow({ item, rowId, highlighted, onOpen, onHover }: LauncherRowProps) {
  const { id, label, description, icon: PageIcon, target } = item
  const favorite = NavigationStore((s) => s.favorites.includes(id))
  const current = WindowStore((s) => target.kind === 'window' && s.active === target.window)
  return (
    <div
      id={rowId}
      className="k-go"
      role="option"
      tabIndex={-1}
      aria-selected={highlighted}
      aria-current={current ? 'page' : undefined}
      onPointerMove={onHover}
    >
      <button type="button" className="go" tabIndex={-1} onClick={onOpen}>
        <PageIcon className="i" />
        <span className="k-grow">
          <b>{label}</b>
          <small className="k-cut">{description}</small>
        </span>
        <ChevronLeft className="i to" />
      </button>
      <button
        type="button"
        className="star"
        tabIndex={-1}
        aria-pressed={favorite}
        aria-label={favorite ? `إزالة ${label} من المفضلة` : `إضافة ${label} إلى المفضلة`}
        onClick={() => toggleFavorite(id)}
      >
        <Star className="i" />
      </button>
    </div>
  )
}
