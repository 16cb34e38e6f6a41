import type { ComponentType } from 'react'
import type { ReportSection } from '../../../../shared/reports'
import { CashflowSection } from './CashflowSection'
import { CashSection } from './CashSection'
import { CustomersSection } from './CustomersSection'
import { EmployeesSection } from './EmployeesSection'
import { EquitySection } from './EquitySection'
import { ExpensesSection } from './ExpensesSection'
import { InventorySection } from './InventorySection'
import { InvoicesSection } from './InvoicesSection'
import { ProfitSection } from './ProfitSection'
import { PurchasesSection } from './PurchasesSection'
import { SalesSection } from './SalesSection'
import type { SectionProps } from './sectionProps'

export const SECTION_VIEWS: { [Section in ReportSection]: ComponentType<SectionProps<Section>> } = {
  sales: SalesSection,
  profit: ProfitSection,
  expenses: ExpensesSection,
  cash: CashSection,
  customers: CustomersSection,
  purchases: PurchasesSection,
  inventory: InventorySection,
  invoices: InvoicesSection,
  employees: EmployeesSection,
  cashflow: CashflowSection,
  equity: EquitySection,
}
