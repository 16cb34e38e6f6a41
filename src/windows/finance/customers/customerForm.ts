import type { CustomerFields, CustomerRecord } from '../../../api/kestav/customers'

export type CustomerField = { label: string; maxLength: number; required?: boolean; isPhone?: boolean }

export const CustomerFormFields: Record<Exclude<keyof CustomerFields, 'notes'>, CustomerField> = {
  name: { label: 'اسم العميل', maxLength: 150, required: true },
  phone: { label: 'رقم الهاتف', maxLength: 20, required: true, isPhone: true },
  phone2: { label: 'هاتف إضافي', maxLength: 20, isPhone: true },
  city: { label: 'المحافظة / المدينة', maxLength: 100 },
  address: { label: 'العنوان', maxLength: 255 },
}
export const NOTES_LENGTH = 2_000

export const customerFields = (record: CustomerRecord | null): CustomerFields => ({
  name: record?.name ?? '',
  phone: record?.phone ?? '',
  phone2: record?.phone2 ?? '',
  city: record?.city ?? '',
  address: record?.address ?? '',
  notes: record?.notes ?? '',
})

/** What is wrong with the text of a field. */
export function fieldProblem({ required, isPhone }: CustomerField, text: string): string | null {
  if (!text.trim()) return required ? 'هذا الحقل مطلوب.' : null
  return isPhone && !/^[0-9]{7,20}$/.test(text) ? 'من 7 إلى 20 رقماً إنجليزياً (0-9) بدون فراغات.' : null
}
