/*
 * Asks the assistant everyday questions in Iraqi Arabic and checks which tools the model is
 * offered and which figure the answer states. One assistant world is built for both tests, with a
 * sale made before any figure is read. The expected figures are worked out straight from the
 * company's rows and books, so a wrong report tool can't confirm itself. Each row of the question
 * table names the tools in order, the figure, and sometimes the window in which the question is
 * asked. The last test keeps a conversation going to see that a follow-up still refers to the same
 * customer.
 */
import { afterAll, beforeAll, expect, test } from 'vitest'
import { groupBy, sum } from '../../dev/server/company/lists'
import { quantityOf } from '../../dev/server/company/products'
import { purchasePaid, purchaseTotal, supplierBalance } from '../../dev/server/company/purchasing'
import { isLive, owedOn, planPaid, planTotal, sell, totalOf } from '../../dev/server/company/sales'
import { addMonths, businessDate } from '../../dev/server/company/time'
import { profitOf } from '../../dev/server/reports/money'
import { addDays } from '../../shared/baghdadTime'
import type { WindowId } from '../../src/state/windows'
import { createAssistantWorld, offeredTools } from './assistantWorld'

let world: Awaited<ReturnType<typeof createAssistantWorld>>
// The callback reads BRANCH and CUSTOMER, which are declared further down. That works because
// vitest runs it only after the whole module has been evaluated.
beforeAll(async () => {
  world = await createAssistantWorld()
  // Turns the assistant on and gives it the local runtime's model and ports, which the questions
  // below depend on.
  await world.configure()
  // Two units at 31,000 each, sold now, put a sale of the asked product, customer and branch into
  // today's figures. The sale is made before records() runs, so the expected figures and the
  // answers both include it.
  const items = [{ product_id: 5, quantity: 2, price: 31_000 }]
  sell(world.company, { customer_id: CUSTOMER, branch_id: BRANCH, user_id: 2, items })
})
afterAll(() => world.close())

const [BRANCH, CUSTOMER, PRODUCT, SUPPLIER] = [1, 3, 5, 2]

/** Figures from the company's own records, for the branch in which the user works. */
function records() {
  const { company } = world
  const { books, orders, plans, products, purchases, suppliers, expenses, stockMovements } = company
  const today = businessDate(company.now())
  // Dates are handled as YYYY-MM-DD text, so cutting off the day and adding 01 gives the first of
  // the month, and plain string comparison puts dates in order.
  const month = `${today.slice(0, 7)}-01`
  // The first and last day of the previous month. For a month starting 2025-03-01 this is
  // 2025-02-01 to 2025-02-28.
  const lastMonth = [addMonths(month, -1), addDays(month, -1)] as const
  // Goes back to the latest Saturday, on which the week starts here. Saturday is day 6, so (6 + 1)
  // % 7 steps back 0 days; Sunday steps back 1, Wednesday 4 and Friday 6. A date without a time is
  // parsed as UTC, hence getUTCDay: the local day could be a different one.
  const week = addDays(today, -((new Date(today).getUTCDay() + 1) % 7))
  const salesAccount = books.account('sales').id
  // Rows with a null branch_id don't count as being here; the cash figure lets them in with a test
  // of its own.
  const here = <Row extends { branch_id: number | null }>(row: Row) => row.branch_id === BRANCH

  // Net sales from the ledger with both end dates included: a credit to the sales account adds, a
  // debit takes away, and other entries count as 0. Credits of 100,000 and a debit of 30,000 give
  // 70,000.
  const booked = (from: string, to = today) =>
    sum(books.entries.filter(here), ({ date, amount, credit_id, debit_id }) =>
      date < from || date > to ? 0 : credit_id === salesAccount ? amount : debit_id === salesAccount ? -amount : 0,
    )
  // The creation time is turned into a business date first, so an order made around midnight falls
  // in the month to which the company counts it.
  const sold = orders.rows.filter((order) => here(order) && isLive(order) && businessDate(order.created_at) >= month)
  // The leading 0 keeps an empty list from giving -Infinity, and also means that the result is
  // never negative.
  const best = (amounts: number[]) => Math.max(0, ...amounts)
  // Adds what is owed on the customer's orders to the unpaid rest of the plans that have no
  // invoice_id. A plan with an invoice adds nothing of its own. No branch filter applies, so this
  // is the customer's debt to the whole company.
  const debtOf = (id: number) =>
    sum(orders.rows, (order) => (order.customer_id === id ? owedOn(order) : 0)) +
    sum(plans.rows, (plan) => (plan.customer_id === id && !plan.invoice_id ? planTotal(plan) - planPaid(plan) : 0))
  const debts = company.customers.rows.map(({ id }) => debtOf(id))
  // Only posted expenses of the branch count, with both end dates included. Called with one
  // argument it runs up to today; lastMonth is spread into both.
  const spent = (from: string, to = today) =>
    sum(expenses.rows, (expense) =>
      here(expense) && expense.status === 'posted' && expense.expense_date >= from && expense.expense_date <= to
        ? expense.amount
        : 0,
    )
  // Confirmed purchases since the first of the month, from all branches, unlike the sales and
  // expense figures.
  const bought = purchases.rows.filter((purchase) => purchase.date >= month && purchase.status === 'confirmed')
  // Balances keep their sign here. The total of supplier debts later lifts negative ones to 0, so
  // that credit with one supplier doesn't shrink what is owed to another.
  const owed = suppliers.rows.map((supplier) => supplierBalance(company, supplier))
  // The scopes differ on purpose of the question asked: debts, late instalments, purchases and
  // supplier balances cover the company, while sales, profit, stock and expenses cover the branch.
  // Low stock stops at 5, so 8 short products still give 5. An instalment is late only when its
  // date is before today, not on the day itself. A purchase paid beyond its total counts as 0 in
  // the unpaid sum.
  return {
    today: booked(today),
    yesterday: booked(addDays(today, -1), addDays(today, -1)),
    week: booked(week),
    month: booked(month),
    profit: profitOf(company, { from: month, to: today, branchId: BRANCH, employeeId: null }).net_profit,
    bestSeller: best([...groupBy(sold, (order) => order.user_id).values()].map((own) => sum(own, totalOf))),
    bestProduct: best(
      [
        ...groupBy(
          sold.flatMap((order) => order.items),
          (item) => item.product_id,
        ).values(),
      ].map((items) => sum(items, (item) => item.quantity)),
    ),
    debts: sum(debts, (debt) => debt),
    highestDebt: best(debts),
    customerDebt: debtOf(CUSTOMER),
    lateInstalments: sum(
      plans.rows.flatMap((plan) => plan.installments),
      ({ date, total, paid }) => (date < today ? total - paid : 0),
    ),
    branchDebts:
      sum(orders.rows.filter(here), owedOn) +
      sum(
        plans.rows.filter((plan) => here(plan) && plan.invoice_id === null),
        (plan) => planTotal(plan) - planPaid(plan),
      ),
    lowStock: Math.min(
      5,
      products.rows.filter((product) => product.active && quantityOf(product, BRANCH) <= product.low_stock_threshold)
        .length,
    ),
    quantity: quantityOf(products.get(PRODUCT), BRANCH),
    price: products.get(PRODUCT).sale_price,
    movements: stockMovements.filter((movement) => movement.product_id === PRODUCT && here(movement)).length,
    lastOrder: totalOf(orders.rows.findLast(here) as (typeof orders.rows)[number]),
    purchases: sum(bought, purchaseTotal),
    unpaid: sum(bought, (purchase) => Math.max(0, purchaseTotal(purchase) - purchasePaid(company, purchase))),
    supplierDebts: sum(owed, (balance) => Math.max(0, balance)),
    supplierDebt: supplierBalance(company, suppliers.get(SUPPLIER)),
    expenses: spent(month),
    lastExpenses: spent(...lastMonth),
    cash: sum(
      books.treasury.rows.filter((account) => here(account) || account.branch_id === null),
      (account) => sum(books.movements(account.id), (movement) => movement.amount),
    ),
  }
}

/**
 * Taken from the keys of records(), so a question that names a figure which isn't worked out there
 * fails the type check.
 */
type Figure = keyof ReturnType<typeof records>
/**
 * The open window and, if one record is shown in it, that record's id.
 */
type Place = [WindowId, number?]

/** What is asked, the data tools that the model is offered for it, and the figure that the answer must hold. */
const QUESTIONS: [question: string, offered: string, figure: Figure, place?: Place][] = [
  [
    'شكد مبيعات اليوم؟',
    'get_daily_sales get_sales_summary get_period_comparison get_sales_breakdown get_top_products get_sales_returns',
    'today',
  ],
  ['شكد بعنا اليوم؟', 'get_daily_sales', 'today'],
  [
    'شكد مبيعات امس؟',
    'get_sales_summary get_daily_sales get_period_comparison get_sales_breakdown get_top_products get_sales_returns',
    'yesterday',
  ],
  [
    'شكد مبيعات الاسبوع؟',
    'get_sales_summary get_daily_sales get_period_comparison get_sales_breakdown get_top_products get_sales_returns',
    'week',
  ],
  [
    'اعرض تقرير المبيعات لهذا الشهر',
    'get_sales_summary get_daily_sales get_period_comparison get_sales_breakdown get_top_products get_sales_returns',
    'month',
  ],
  [
    'قارن مبيعاتنا ويا الشهر الماضي',
    'get_period_comparison get_daily_sales get_sales_summary get_sales_breakdown get_top_products get_sales_returns',
    'month',
  ],
  [
    'شنو صافي الربح هذا الشهر؟',
    'get_period_comparison get_daily_sales get_sales_summary get_sales_breakdown get_top_products get_sales_returns',
    'profit',
  ],
  [
    'منو أحسن واحد بالمبيعات حسب الموظف؟',
    'get_sales_breakdown get_daily_sales get_sales_summary get_period_comparison get_top_products get_sales_returns',
    'bestSeller',
  ],
  [
    'شكد مبيعات الفرع هذا الشهر؟',
    'get_sales_breakdown get_daily_sales get_sales_summary get_period_comparison get_top_products get_sales_returns',
    'month',
  ],
  [
    'شنو المواد الأكثر مبيعاً؟',
    'get_top_products search_products get_product get_product_stock get_low_stock get_product_movements get_stagnant_products',
    'bestProduct',
  ],
  ['اعرض ملخص بداية الدوام', 'get_daily_sales get_receivables_summary get_overdue_installments get_low_stock', 'today'],
  [
    'شكد ديون العملاء؟',
    'get_receivables_summary search_customer get_customer get_customer_balance get_customer_statement get_receivables_aging get_overdue_installments',
    'debts',
  ],
  [
    'منو اكثر العملاء ديناً؟',
    'get_receivables_summary search_customer get_customer get_customer_balance get_customer_statement get_receivables_aging get_overdue_installments',
    'highestDebt',
  ],
  ['شكد رصيد ليان صباح؟', 'get_customer_balance search_customer', 'customerDebt'],
  [
    'شكد رَصِيـده؟',
    'get_customer_balance search_customer get_customer get_customer_statement get_receivables_summary get_receivables_aging get_overdue_installments',
    'customerDebt',
    ['customers', CUSTOMER],
  ],
  [
    'شكد باقي عليه؟',
    'get_customer_balance search_customer get_customer get_customer_statement get_receivables_summary get_receivables_aging get_overdue_installments',
    'customerDebt',
    ['customers', CUSTOMER],
  ],
  [
    'اريد كشف حساب هذا الزبون',
    'get_customer_statement search_customer get_customer get_customer_balance get_receivables_summary get_receivables_aging get_overdue_installments',
    'customerDebt',
    ['customers', CUSTOMER],
  ],
  [
    'انطيني معلومات العميل ليان صباح',
    'get_customer search_customer get_customer_balance get_customer_statement get_receivables_summary get_receivables_aging get_overdue_installments',
    'customerDebt',
  ],
  [
    'ابحث عن عميل اسمه ليان صباح',
    'search_customer get_customer get_customer_balance get_customer_statement get_receivables_summary get_receivables_aging get_overdue_installments',
    'customerDebt',
  ],
  ['شكد الاقساط الما مدفوعة؟', 'get_overdue_installments', 'lateInstalments'],
  ['شنو أعمار الديون؟', 'get_receivables_aging', 'branchDebts'],
  [
    'شنو المواد اللي قربت تخلص؟',
    'get_low_stock search_products get_product get_product_stock get_product_movements get_stagnant_products',
    'lowStock',
  ],
  [
    'شكد موجود منه بالمخزون هذا؟',
    'get_product_stock search_products get_product get_low_stock get_product_movements get_stagnant_products',
    'quantity',
    ['products', PRODUCT],
  ],
  [
    'شكد متوفر من المنتج شاحن جداري سريع 100 واط؟',
    'get_product_stock search_products get_product get_low_stock get_product_movements get_stagnant_products',
    'quantity',
  ],
  [
    'بيش سعر هذا؟',
    'get_product search_products get_product_stock get_low_stock get_product_movements get_stagnant_products',
    'price',
    ['products', PRODUCT],
  ],
  ['شكد سعر شاحن جداري سريع 100 واط؟', 'get_product search_products', 'price'],
  [
    'اعرض حركة المنتج هذا',
    'get_product_movements search_products get_product get_product_stock get_low_stock get_stagnant_products',
    'movements',
    ['products', PRODUCT],
  ],
  [
    'شكد آخر فاتورة بيع؟',
    'get_latest_order search_orders get_order get_daily_sales get_sales_summary get_period_comparison get_sales_breakdown',
    'lastOrder',
  ],
  ['شنو آخر طلب؟', 'get_latest_order search_orders get_order', 'lastOrder', ['orders']],
  ['شكد مشتريات هذا الشهر؟', 'get_purchases_summary', 'purchases'],
  ['شنو فواتير الشراء غير المسددة؟', 'get_purchases_summary', 'unpaid'],
  [
    'شكد ديون الموردين؟',
    'get_payables_summary search_supplier get_supplier_balance get_supplier_statement',
    'supplierDebts',
  ],
  [
    'شكد رصيد المورد مؤسسة دجلة؟',
    'get_supplier_balance search_supplier get_customer_balance search_customer get_supplier_statement get_payables_summary',
    'supplierDebt',
  ],
  [
    'شكد النا عنده؟',
    'get_supplier_balance search_supplier get_supplier_statement get_payables_summary',
    'supplierDebt',
    ['suppliers', SUPPLIER],
  ],
  [
    'كشف المورد هذا',
    'get_supplier_statement search_supplier get_supplier_balance get_payables_summary get_customer_statement search_customer',
    'supplierDebt',
    ['suppliers', SUPPLIER],
  ],
  ['شكد مصاريف هذا الشهر؟', 'get_expenses get_expense_anomalies', 'expenses'],
  ['شكد صرفنا؟', 'get_expenses get_expense_anomalies', 'expenses', ['expenses']],
  ['شكد صرفيات الشهر الماضي؟', 'get_expenses get_period_comparison get_expense_anomalies', 'lastExpenses'],
  ['شكد بالقاصة هسه؟', 'get_cash_balance', 'cash'],
  ['شكد رصيد الصندوق؟', 'get_cash_balance get_customer_balance search_customer', 'cash', ['finance']],
]

test('everyday questions lead to the right tools and to the figures of the records', async () => {
  // Read once before the first question, so the comparison holds only while asking leaves the
  // company's records unchanged.
  const expected = records()
  const answers: unknown[] = []
  // Most rows have no place. The empty default then leaves window and id undefined, and begin
  // falls back to no window.
  for (const [question, , figure, [window, id] = []] of QUESTIONS) {
    // Starts a new conversation and empties the runtime's log. Without it the next question would
    // inherit the previous subject, and offeredTools would keep finding the first question's
    // request.
    world.begin(window, id)
    const { answer, error } = await world.ask(question)
    // When no answer came, the error text takes its place and ends up in the failure output.
    const said = answer?.text ?? error
    // Drops everything up to the last colon and space, and the closing full stop, then splits at
    // the Arabic comma. What remains are whole figures, so a 5 can't be found inside 15 or 5,000.
    const figures = said.replace(/^.*: |\.$/g, '').split('، ')
    // Answers are expected to write numbers with grouping commas, so 62000 is looked up as 62,000.
    const value = expected[figure].toLocaleString('en-US')
    // Rebuilds the table row from what really happened. A hit puts the figure's name in the third
    // place; a miss puts the expected value and the spoken text there, so the diff explains
    // itself.
    answers.push([
      question,
      offeredTools(world.runtime.received).join(' '),
      figures.includes(value) ? figure : `${value}: ${said}`,
    ])
  }
  // One comparison after the loop shows all misses together instead of stopping at the first. The
  // place is cut off because the answers don't carry it, and the order of the tools counts.
  expect(answers).toEqual(QUESTIONS.map((row) => row.slice(0, 3)))
})

test('a further question goes on about the same person', async () => {
  world.begin()
  await world.ask('شكد رصيد ليان صباح؟')
  // Empties only the log. Calling begin here would also reset the conversation, and the second
  // question would lose the person it refers to.
  world.runtime.received.length = 0
  await world.ask('وشنو كشفه؟')
  expect(offeredTools(world.runtime.received).slice(0, 2)).toEqual(['get_customer_statement', 'search_customer'])
  const { messages } = JSON.parse(world.runtime.received.find(({ path }) => path === '/api/chat')?.body ?? '')
  // No window is open, so the customer in the first message sent to the model can only come from
  // the turn before.
  expect(messages[0].content).toContain(`"target":{"window":"customers","entityId":${CUSTOMER}}`)
})
