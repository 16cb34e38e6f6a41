import { type RefObject, useState } from 'react'
import { NOT_OFFERED } from '../fields/SelectField'

type Field = HTMLInputElement | HTMLSelectElement

/** Fields that show something else than what everybody who reads their value would send. */
const problemOf = (field: Field): string | null => {
  // A date or time of which only a part is filled in counts as empty; the first digits of a year are a year, too.
  const isHalfYear = ['date', 'datetime-local', 'month'].includes(field.type) && field.value.startsWith('0')
  if (field.validity.badInput || isHalfYear) return 'أكمل قيمة الحقل المحدد أو امسحها.'
  return field.matches(NOT_OFFERED) ? 'لم يعد الاختيار السابق متاحاً؛ اختر من القائمة.' : null
}

/** A form asks here before it is sent. */
export function useUnfinishedField(place: RefObject<HTMLElement | null>) {
  const [message, setMessage] = useState<string | null>(null)
  return {
    message,
    /** Goes to the first such field of the form around the place, or of the place itself, and says what it lacks. */
    refuse(): boolean {
      const form = place.current?.closest('[role="dialog"]:not([data-window])') ?? place.current
      const fields = [...(form?.querySelectorAll<Field>('input:enabled, select:enabled') ?? [])]
      const field = fields.find(problemOf)
      field?.focus()
      field?.addEventListener('input', () => setMessage(null), { once: true })
      setMessage(field ? problemOf(field) : null)
      return field !== undefined
    },
  }
}
