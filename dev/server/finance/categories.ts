/*
 * Ties each reason for a voucher to its kind, party type, cash flow activity and the function that
 * posts it. categoryOf turns an id into a Category, whose post checks the voucher, changes
 * documents, advances or expenses where the reason calls for it, and books the amount. In book,
 * the third argument is the debited side and the fourth the credited side. Changes outside the
 * journal come back as an undo function. Refusals have to come before the first change, because
 * the undo is handed over only on success.
 */
import type { Company } from '../company/company'
import { timestamp } from '../company/time'
import { conflict, invalid } from '../http/refusal'
import { postFunding, postInstalment } from './loans'
import { changeAdvance, expectAdvance, settleDocuments } from './parties'
import { book, expectFunds, ownAccount, type PartyType, type Undo, type Voucher, type VoucherKind } from './vouchers'

/** Applies a voucher: checks everything, then changes. Gives back how to undo what the journal does not hold. */
type Post = (company: Company, voucher: Voucher) => Undo | undefined

export interface Category {
  id: string
  kind: VoucherKind
  party_type: PartyType
  /** Its line in the cash flow report. */
  activity: 'operating' | 'investing' | 'financing' | ''
  label: string
  help: string
  post: Post
}

/** Money from outside into the voucher's account. */
const into = (account: Parameters<typeof book>[3]): Post => {
  // Needs no check of funds, since the voucher's own account is the side that gains. Returning
  // undefined says that the journal holds the whole effect.
  return (company, voucher) => {
    book(company, voucher, ownAccount(voucher), account)
    return undefined
  }
}

/** Money out of the voucher's account, which has to hold it. */
const outOf = (account: Parameters<typeof book>[2]): Post => {
  return (company, voucher) => {
    // Has to precede book, so that a refusal for lack of funds leaves the journal as it was.
    expectFunds(company, voucher)
    book(company, voucher, account, ownAccount(voucher))
    return undefined
  }
}

const collect: Post = (company, voucher) => {
  // Read before the documents are settled, so if this throws, no document has changed yet.
  const own = ownAccount(voucher)
  const undo = settleDocuments(company, voucher)
  book(company, voucher, own, 'receivables')
  return undo
}

/**
 * Lowers the customer's debt against sales instead of a treasury account. A discount of 5000 takes
 * 5000 off receivables and 5000 off sales, so profit falls while cash stays the same.
 */
const discount: Post = (company, voucher) => {
  const undo = settleDocuments(company, voucher)
  book(company, voucher, 'sales', 'receivables')
  return undo
}

const paySupplier: Post = (company, voucher) => {
  // Comes before settleDocuments because that call already changes documents; a later refusal
  // would leave them settled without a payment.
  expectFunds(company, voucher)
  const undo = settleDocuments(company, voucher)
  book(company, voucher, 'payables', ownAccount(voucher))
  return undo
}

const takeAdvance: Post = (company, voucher) => {
  // The money is a debt to the customer until it is applied or returned, so it goes to
  // customer_advances and not to sales. The party's own advance has to rise by the same amount,
  // since figures compares the two.
  book(company, voucher, ownAccount(voucher), 'customer_advances')
  return changeAdvance(company, voucher, 1)
}

const returnAdvance: Post = (company, voucher) => {
  expectFunds(company, voucher)
  // The sign -1 lowers the party's advance by the voucher's amount. It runs before book, so a
  // refusal here leaves nothing booked.
  const undo = changeAdvance(company, voucher, -1)
  book(company, voucher, 'customer_advances', ownAccount(voucher))
  return undo
}

const giveAdvance: Post = (company, voucher) => {
  expectFunds(company, voucher)
  // The mirror of takeAdvance: the supplier now owes goods or money, so the amount is booked as an
  // asset and not as an expense.
  book(company, voucher, 'supplier_advances', ownAccount(voucher))
  return changeAdvance(company, voucher, 1)
}

/** Uses up a party's advance for its documents; no cash moves. */
const applyCredit: Post = (company, voucher) => {
  // Checked before any document is settled, because the advance itself is only lowered after that.
  expectAdvance(company, voucher)
  const undoDocuments = settleDocuments(company, voucher)
  const undoAdvance = changeAdvance(company, voucher, -1)
  // The voucher's own party type decides here, since the apply_credit row leaves it empty. For a
  // customer, applying 100 takes 100 off what the company owes in advances and 100 off
  // receivables; any other party type is booked as a supplier.
  if (voucher.party_type === 'customer') book(company, voucher, 'customer_advances', 'receivables')
  else book(company, voucher, 'payables', 'supplier_advances')
  // Both halves have to be undone together, or the party would get the advance back while its
  // documents stay settled, or the reverse.
  return () => {
    undoDocuments()
    undoAdvance()
  }
}

/** Also shows in the expenses window, where it can't be deleted. */
const spend: Post = (company, voucher) => {
  expectFunds(company, voucher)
  book(company, voucher, 'expenses', ownAccount(voucher))
  // The record is added as posted because book has already moved the money. Its voucher_id is what
  // makes the expenses window refuse to delete it. An empty party name falls back to the category
  // label as title.
  const expense = company.expenses.add({
    title: voucher.party_name || voucher.category_label,
    category: 'other',
    amount: voucher.amount,
    note: voucher.notes,
    expense_date: voucher.transaction_date,
    post_time: '',
    treasury_account_id: voucher.treasury_account_id,
    branch_id: voucher.branch_id,
    status: 'posted',
    series: null,
    is_payroll: false,
    voucher_id: voucher.id,
    created_at: timestamp(company.now()),
  })
  // Takes away only the record; the journal entry is not touched here and has to be reversed
  // separately.
  return () => company.expenses.remove(expense.id)
}

/**
 * Shared by the reasons that refer to an earlier expense. Its id travels in the voucher's payload
 * and is converted, so an id sent as text works too.
 */
const expenseOf = (company: Company, { payload }: Voucher) =>
  company.expenses.get(Number(payload.expense_id), 'المصروف الأصلي غير موجود.')

const refundExpense: Post = (company, voucher) => {
  if (voucher.amount > expenseOf(company, voucher).amount) throw conflict('المبلغ أكبر من المصروف الأصلي.')
  return into('expenses')(company, voucher)
}

/** Pays an expense that was recorded without an account. */
const payAccrued: Post = (company, voucher) => {
  const expense = expenseOf(company, voucher)
  // An expense is owed only when it is posted and has no treasury account. A scheduled one is not
  // due yet, and one with an account has already been paid.
  if (expense.status !== 'posted' || expense.treasury_account_id) throw conflict('المصروف مسدد أو لم يُستحق بعد.')
  if (expense.is_payroll || expense.origin) throw conflict('المصروف يُسدد من مستنده الأصلي.')
  // Only the full amount is accepted, because the account on the expense is the only sign of
  // payment and can't express a part. An accrued expense of 300 refuses a voucher of 200.
  if (expense.amount !== voucher.amount) throw conflict('المبلغ لا يساوي المصروف المستحق.')
  outOf('accrued_expenses')(company, voucher)
  // Marks the expense as paid, so a second voucher for it fails the check above. It is set after
  // the booking, so that a refusal for lack of funds leaves the expense open.
  expense.treasury_account_id = voucher.treasury_account_id
  return () => {
    // Null restores the earlier state, because an expense with an account was refused at the
    // start.
    expense.treasury_account_id = null
  }
}

const transfer: Post = (company, voucher) => {
  const { target_account_id: treasury } = voucher
  // Refuses a missing target as well as the source account itself, where debit and credit would
  // cancel out.
  if (!treasury || treasury === voucher.treasury_account_id) throw invalid('اختر حساباً مستلماً آخر.')
  // The receiving treasury account takes the place of the debited account, so outOf checks the
  // funds of the sending one.
  return outOf({ treasury })(company, voucher)
}

/** Shown in the form under the chosen reason. */
const HELP: Record<string, string> = {
  customer_payment: 'يخفض دين العميل، ولا يعد إيراداً جديداً.',
  customer_advance: 'تبقى رصيداً للعميل حتى تُطبَّق على فاتورة.',
  customer_refund: 'يعيد للعميل رصيده المقدم نقداً.',
  customer_discount: 'يخفض دين العميل دون قبض.',
  supplier_payment: 'تسدد فواتير المشتريات المستحقة.',
  supplier_advance: 'تبقى رصيداً لدى المورد حتى تُطبَّق على فاتورة.',
  expense: 'يظهر أيضاً في نافذة المصاريف.',
  expense_refund: 'يعيد مبلغ مصروف سابق أو جزءاً منه.',
  accrued_expense: 'يسدد مصروفاً سُجل دون حساب صرف.',
  other_income: 'إيراد من خارج المبيعات.',
  fixed_asset: 'يُسجل أصلاً للشركة وليس مصروفاً.',
  owner_capital: 'مبلغ من المالك، ولا يعد إيراداً.',
  owner_drawing: 'مبلغ للمالك، ولا يعد مصروفاً.',
  transfer: 'ينقل المبلغ دون أثر على الربح.',
}

/**
 * The order of the tuple has to match the destructuring in table.
 */
type Row = [Category['id'], VoucherKind, PartyType, Category['activity'], label: string, Post]
const table = (rows: Row[]): readonly Category[] =>
  rows.map(([id, kind, party_type, activity, label, post]) => {
    // Reasons without an entry in HELP, such as those of loans, get an empty help text instead of
    // undefined.
    return { id, kind, party_type, activity, label, post, help: HELP[id] ?? '' }
  })

/** The reasons that a voucher can have. Those of loans are made by the loans' own commands. */
export const CATEGORIES = table([
  ['customer_payment', 'receipt', 'customer', 'operating', 'تحصيل من عميل', collect],
  ['customer_advance', 'receipt', 'customer', 'operating', 'دفعة مقدمة من عميل', takeAdvance],
  ['customer_refund', 'payment', 'customer', 'operating', 'إرجاع رصيد مقدم لعميل', returnAdvance],
  ['customer_discount', 'settlement', 'customer', '', 'خصم مسموح لعميل', discount],
  ['supplier_payment', 'payment', 'supplier', 'operating', 'دفعة لمورد', paySupplier],
  ['supplier_advance', 'payment', 'supplier', 'operating', 'دفعة مقدمة لمورد', giveAdvance],
  ['expense', 'payment', 'other', 'operating', 'مصروف', spend],
  ['expense_refund', 'receipt', 'other', 'operating', 'استرداد مصروف', refundExpense],
  ['accrued_expense', 'payment', 'other', 'operating', 'تسديد مصروف مستحق', payAccrued],
  ['other_income', 'receipt', 'other', 'operating', 'إيراد آخر', into('other_income')],
  ['fixed_asset', 'payment', 'other', 'investing', 'شراء أصل ثابت', outOf('fixed_assets')],
  ['owner_capital', 'receipt', 'other', 'financing', 'إضافة رأس مال', into('capital')],
  ['owner_drawing', 'payment', 'other', 'financing', 'سحب المالك', outOf('drawings')],
  ['transfer', 'transfer', '', '', 'تحويل بين الحسابات', transfer],
  ['loan_funding', 'receipt', 'loan', 'financing', 'استلام قرض', postFunding],
  ['loan_payment', 'payment', 'loan', 'financing', 'تسديد قسط قرض', postInstalment],
  ['loan_grant', 'payment', 'loan', 'financing', 'منح قرض', postFunding],
  ['loan_collection', 'receipt', 'loan', 'financing', 'تحصيل قسط قرض', postInstalment],
  ['employee_advance', 'payment', 'employee', 'operating', 'سلفة موظف', postFunding],
  ['employee_return', 'receipt', 'employee', 'operating', 'استرداد سلفة موظف', postInstalment],
])

/** Not a reason to choose: the form offers it beside a party that has an advance. */
const CREDIT = table([['apply_credit', 'settlement', '', '', 'تطبيق رصيد مقدم', applyCredit]])

export function categoryOf(id: string): Category {
  // CREDIT is searched too, so apply_credit can be posted although it is absent from the exported
  // list of reasons.
  const found = [...CATEGORIES, ...CREDIT].find((category) => category.id === id)
  if (!found) throw invalid('سبب العملية غير معروف.')
  return found
}
