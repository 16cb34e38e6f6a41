import type { PosSale } from '../../shared/offline'
import type { TimeFormat } from '../../shared/session'
import { errorText } from '../server/httpCore'
import { desktop } from '../system/desktop'

/** A sale made on this device, as its printed receipt needs it. */
export type PosReceipt = {
  number: string
  timeFormat: TimeFormat
  sale: PosSale
  /** Epoch milliseconds. */
  created: number
  /** The server's number, once the sale has reached it. */
  invoice: string | null
  /** One for each item of the sale, in its order. */
  names: string[]
}

/** Ends when the user has printed or cancelled. The till goes on then, so the receipt doesn't stay over it. */
export async function printLocalPosReceipt(receipt: PosReceipt): Promise<void> {
  const { openChild, main } = desktop()
  const window = await openChild({
    url: { html: receiptHtml(receipt) },
    title: 'إيصال البيع المحلي',
    width: 760,
    height: 800,
    scripts: false,
    mayNavigate: () => false,
  })
  try {
    await window.print()
  } catch (error) {
    throw new Error(`تعذّرت طباعة الإيصال: ${errorText(error)}`)
  } finally {
    await window.close()
    void main.comeForward().catch(() => {})
  }
}

const PAYMENT: Record<PosSale['payment'], string> = {
  credit: 'آجل — غير مسدد',
  cash: 'نقدي — مستلم محلياً',
  bank: 'تحويل — مسجل محلياً',
}

export function receiptHtml({ number, timeFormat, sale, created, invoice, names }: PosReceipt): string {
  const rows = sale.items.map((item, index) => {
    const name = `${names[index] ?? ''} ${item.variant_color ?? ''}`.trim()
    const cells = [escapeHtml(name), item.qty, money(item.price), money(item.price * item.qty)]
    return `<tr>${cells.map((cell) => `<td>${cell}</td>`).join('')}</tr>`
  })
  return `<!doctype html>
<html lang="ar" dir="rtl">
<head>
<meta charset="utf-8">
<meta http-equiv="Content-Security-Policy" content="default-src 'none'; style-src 'unsafe-inline'">
<title>إيصال KESTAV</title>
<style>
@page { margin: 4mm }
body { font: 16px Tahoma, sans-serif; margin: 32px; overflow-wrap: anywhere }
table { width: 100%; border-collapse: collapse }
th, td { text-align: start; padding-block: 8px; border-bottom: 1px solid #bbb }
th + th, td + td { padding-inline-start: 16px; white-space: nowrap }
.number { direction: ltr; text-align: right }
.total { font-size: 24px }
/* Paper rolls have no room for four columns: the name stands over the sum. */
@media (max-width: 480px) {
  body { font-size: 12px; margin: 0 }
  h1, h2, p { margin-block: 6px }
  h1 { font-size: 18px }
  h2 { font-size: 14px }
  .total { font-size: 14px; font-weight: bold }
  thead { display: none }
  table, tbody { display: block }
  tr { display: flex; flex-wrap: wrap; gap: 2px 4px; padding-block: 5px; border-bottom: 1px solid #bbb }
  td, td + td { padding: 0; border: 0 }
  td:first-child { flex-basis: 100% }
  td:nth-child(2)::after { content: ' ×' }
  td:last-child { margin-inline-start: auto; font-weight: bold }
  td:last-child::before { content: '= ' }
}
</style>
</head>
<body>
<h1>KESTAV</h1>
<h2>إيصال بيع محلي</h2>
<p class="number"><small>${escapeHtml(number)}</small></p>
<p>الزبون: ${escapeHtml(sale.customerName)}</p>
<p>${escapeHtml(dateTime(created, timeFormat))}</p>
<table>
<thead><tr><th>الصنف</th><th>الكمية</th><th>السعر</th><th>المبلغ</th></tr></thead>
<tbody>${rows.join('')}</tbody>
</table>
<p>الخصم: ${money(sale.discount)}</p>
<p class="total">الإجمالي: ${money(sale.total)}</p>
<p>الدفع: ${PAYMENT[sale.payment]}</p>
<p>${invoice ? `رقم الفاتورة على السيرفر: ${escapeHtml(invoice)}` : 'بانتظار المزامنة مع السيرفر'}</p>
</body>
</html>`
}

const LOCALE = 'ar-IQ'

const money = (amount: number) => `${amount.toLocaleString(LOCALE)} د.ع`

/** `hour12: false` would print midnight as 24 in this locale. */
const dateTime = (at: number, timeFormat: TimeFormat) =>
  new Date(at).toLocaleString(LOCALE, { timeZone: 'Asia/Baghdad', hourCycle: timeFormat === '24' ? 'h23' : 'h12' })

const ESCAPES: Record<string, string> = { '&': '&amp;', '<': '&lt;', '>': '&gt;', '"': '&quot;', "'": '&#39;' }
const escapeHtml = (text: string) => text.replace(/[&<>"']/g, (mark) => ESCAPES[mark] ?? mark)
