import { Banknote, Clock, Landmark } from 'lucide-react'
import type { SaleType } from '../../state/cart'
import type { Tone } from '../../ui/tones'

export const SALE_TYPES: { id: SaleType; label: string; hint: string; tone: Tone; icon: typeof Banknote }[] = [
  { id: 'cash', label: 'نقد', hint: 'يُسجَّل الدفع في صندوق الفرع', tone: 'success', icon: Banknote },
  { id: 'credit', label: 'أجل', hint: 'يبقى الطلب ديناً على الزبون', tone: 'warning', icon: Clock },
  { id: 'bank', label: 'بنك', hint: 'يُسجَّل الدفع في الحساب البنكي المختار', tone: 'azure', icon: Landmark },
]
