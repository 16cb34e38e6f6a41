import { CircleCheck, Clock, type LucideIcon, TriangleAlert, Undo2 } from 'lucide-react'
import type { ShipmentClass } from '../../api/kestav/shipping'
import type { Tone } from '../../ui/tones'

export const SHIPMENT_CLASSES: Record<ShipmentClass, { hotkey: string; tone: Tone; icon: LucideIcon }> = {
  واصل: { hotkey: 'F2', tone: 'success', icon: CircleCheck },
  راجع: { hotkey: 'F3', tone: 'danger', icon: Undo2 },
  مؤجل: { hotkey: 'F4', tone: 'warning', icon: Clock },
  مشكلة: { hotkey: '', tone: 'neutral', icon: TriangleAlert },
}

export const CLASSIFICATION_HOTKEYS: Readonly<Record<string, ShipmentClass>> = { F2: 'واصل', F3: 'راجع', F4: 'مؤجل' }

export const shipmentClassTooltip = (name: ShipmentClass) => {
  const { hotkey } = SHIPMENT_CLASSES[name]
  return hotkey ? `${name} (${hotkey})` : name
}

/** The words that carriers and agents report, exactly as they write them. */
const REPORTED_WORDS: Readonly<Record<string, ShipmentClass>> = {
  واصل: 'واصل',
  Delivered: 'واصل',
  استبدال: 'واصل',
  Replacement: 'واصل',
  'تم التوصيل': 'واصل',
  راجع: 'راجع',
  ملغي: 'راجع',
  Canceled: 'راجع',
  مؤجل: 'مؤجل',
  Delayed: 'مؤجل',
  مشكلة: 'مشكلة',
}

/** Empty for a word that nobody has classified. */
export function normalizeShipmentClass(reported: string | null | undefined): ShipmentClass | '' {
  const word = reported?.trim() ?? ''
  return (Object.hasOwn(REPORTED_WORDS, word) && REPORTED_WORDS[word]) || ''
}
