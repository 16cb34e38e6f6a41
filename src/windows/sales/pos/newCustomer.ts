import type { NewPosCustomer } from '../../../api/kestav/pos'
import { digitsOf, latinDigits } from '../../../ui/fields/digits'

export type CustomerForm = Required<NewPosCustomer>
export const EMPTY_CUSTOMER: CustomerForm = { name: '', phone: '', phone2: '', city: '', address: '' }

const isPhone = (text: string) => digitsOf(latinDigits(text)).length === 11

/** The first thing that is wrong with a new customer, as the cashier reads it. */
export function customerProblem({ name, phone, phone2, city, address }: CustomerForm): string | null {
  if (!name.trim()) return 'اسم الزبون مطلوب'
  if (!isPhone(phone)) return 'رقم الهاتف يجب أن يكون 11 رقم'
  if (phone2.trim() && !isPhone(phone2)) return 'الرقم الآخر يجب أن يكون 11 رقم'
  if (!city) return 'اختر المحافظة'
  return address.trim() ? null : 'العنوان مطلوب'
}
