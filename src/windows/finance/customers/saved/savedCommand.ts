import type { SavedCommand } from '../../../../../shared/recovery'
import { formatNumber } from '../../../../format'

type Body = Record<string, unknown>
const isRecord = (value: unknown): value is Body => typeof value === 'object' && value !== null && !Array.isArray(value)

const DATA_LABELS: Readonly<Record<string, string>> = {
  name: 'الاسم',
  phone: 'الهاتف',
  phone2: 'هاتف إضافي',
  city: 'المدينة',
  address: 'العنوان',
  notes: 'الملاحظات',
}

function labelOf(path: string, { operation }: Body): string {
  if (path.endsWith('/debts')) return 'تسجيل دين افتتاحي'
  if (path.endsWith('/commands')) return operation === 'update' ? 'تعديل ملف العميل' : 'إضافة عميل'
  if (path.endsWith('/repartition')) return 'تقسيم الأقساط'
  return path.includes('/invoices/') ? 'إنشاء جدول فاتورة' : 'تعديل جدول الأقساط'
}

/** What a kept request was to do, as far as it can be read from the request itself. */
export function describeSavedCommand({ path, body: sent }: SavedCommand['request']) {
  const body: Body = isRecord(sent) ? sent : {}
  const data = isRecord(body.data) ? body.data : null
  const customerId = /\/customers\/(\d+)\//.exec(path)?.[1] ?? null
  const [, kind, id] = /\/(invoices|plans)\/(\d+)\//.exec(path) ?? []

  const customer = customerId ? `العميل #${customerId}` : data ? String(data.name ?? '—') : `العميل #${body.id ?? '—'}`
  const target = id ? ` · ${kind === 'invoices' ? 'فاتورة' : 'جدول'} #${id}` : ''
  const { reason, source_reference, amount, count, first_due_date, interval, installments } = body
  return {
    label: labelOf(path, body),
    customerId,
    subject: `${customer}${target}`,
    data: Object.entries(data ?? {}).map(([name, value]) => ({
      label: DATA_LABELS[name] ?? name,
      value: String(value ?? '') || '—',
    })),
    facts: [
      typeof reason === 'string' && reason,
      typeof source_reference === 'string' && `المرجع: ${source_reference}`,
      typeof amount === 'number' && `${formatNumber(amount)} د.ع`,
      typeof count === 'number' &&
        `${count} قسط · أول استحقاق ${first_due_date} · ${interval === 'weekly' ? 'أسبوعي' : 'شهري'}`,
    ].filter((fact) => fact !== false),
    instalments: Array.isArray(installments) ? installments.filter(isRecord) : [],
  }
}
