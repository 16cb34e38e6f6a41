import { Building2, Coffee, Megaphone, Receipt, Truck, UsersRound, Wifi, Wrench, Zap } from 'lucide-react'
import type { Icon } from '../../../ui/icon'

/** The server names its own categories' icons by symbols; coloured ones would be the loudest thing in the list. */
const ICONS: Readonly<Record<string, Icon>> = {
  '👥': UsersRound,
  '🏠': Building2,
  '⚡': Zap,
  '🚚': Truck,
  '🌐': Wifi,
  '🔧': Wrench,
  '☕': Coffee,
  '📣': Megaphone,
  '🧾': Receipt,
}

/** The icon of an expense category; one that somebody chose on the web is shown as it is, without its colours. */
export function CategoryIcon({ icon }: { icon: string | null | undefined }) {
  const Drawn = icon ? ICONS[icon] : Receipt
  if (Drawn) return <Drawn className="i k-faint flex-none" />
  return (
    <span className="flex-none grayscale" aria-hidden="true">
      {icon}
    </span>
  )
}

/** For the entry of a list, which holds nothing but text. */
export const categoryText = ({ icon, label }: { icon?: string | null; label: string }): string =>
  `${icon ?? ''} ${label}`.trim()
