import { UserRound } from 'lucide-react'
import { ShippingIcon } from '../../../ui/icon'

/** How the two kinds of shipping party differ on screen. */
export const PARTIES = {
  carriers: {
    type: 'carrier',
    icon: ShippingIcon,
    noun: 'شركة النقل',
    label: 'شركات النقل',
    search: 'ابحث باسم الشركة أو الهاتف…',
    empty: 'لا توجد شركات نقل',
  },
  agents: {
    type: 'agent',
    icon: UserRound,
    noun: 'المندوب',
    label: 'المندوبون',
    search: 'ابحث باسم المندوب أو الهاتف…',
    empty: 'لا يوجد مندوبون',
  },
} as const
