const NOTHING_DUE = ['مسدد', 'مرتجع', 'ملغي', 'راجع', 'راجعة']

/** What the customer still owes; an order that isn't marked as partly paid counts as wholly unpaid. */
export function amountDue(total: number, paidAmount: number, paymentWord: string): number {
  const word = paymentWord.trim()
  if (NOTHING_DUE.includes(word)) return 0
  const paid = word === 'جزئي' ? Math.min(Math.max(paidAmount, 0), Math.max(total, 0)) : 0
  return Math.max(0, total - paid)
}
