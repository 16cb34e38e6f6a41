import {
  ArrowLeftRight,
  Boxes,
  ChartColumn,
  Coins,
  ContactRound,
  FileText,
  Receipt,
  Scale,
  ShoppingBag,
  UsersRound,
  Wallet,
} from 'lucide-react'
import type { ReportSection } from '../../../shared/reports'
import type { Icon } from '../../ui/icon'

export const SECTION_TITLES: Record<ReportSection, string> = {
  sales: 'المبيعات',
  profit: 'الأرباح والخسائر',
  expenses: 'المصاريف',
  cash: 'النقد والبنوك',
  customers: 'العملاء والديون',
  purchases: 'المشتريات والموردين',
  inventory: 'المخزون',
  invoices: 'الفواتير',
  employees: 'الموظفون',
  cashflow: 'التدفق النقدي',
  equity: 'المركز المالي وأين ذهبت الأرباح',
}

export const SECTION_ICONS: Record<ReportSection, Icon> = {
  sales: ChartColumn,
  profit: Coins,
  expenses: Receipt,
  cash: Wallet,
  customers: ContactRound,
  purchases: ShoppingBag,
  inventory: Boxes,
  invoices: FileText,
  employees: UsersRound,
  cashflow: ArrowLeftRight,
  equity: Scale,
}
