import { expect, test } from 'vitest'
import { describeSavedCommand } from './savedCommand'

const BASE = '/api/v1/desktop/customers'
test.each([
  ['commands', { operation: 'create', data: { name: 'سلوان', city: '' } }, 'إضافة عميل', 'سلوان'],
  ['commands', { operation: 'update', id: 4, data: { name: 'سلوان' } }, 'تعديل ملف العميل', 'سلوان'],
  ['commands', { operation: 'update', id: 4 }, 'تعديل ملف العميل', 'العميل #4'],
  ['7/debts', { amount: 1000 }, 'تسجيل دين افتتاحي', 'العميل #7'],
  ['7/invoices/31/schedule', {}, 'إنشاء جدول فاتورة', 'العميل #7 · فاتورة #31'],
  ['7/plans/2/repartition', {}, 'تقسيم الأقساط', 'العميل #7 · جدول #2'],
  ['7/plans/2/schedule', null, 'تعديل جدول الأقساط', 'العميل #7 · جدول #2'],
])('a kept request to %s is told by what it does and for whom', (path, body, label, subject) => {
  const request = { method: 'POST' as const, path: `${BASE}/${path}`, body }
  expect(describeSavedCommand(request)).toMatchObject({ label, subject })
})
