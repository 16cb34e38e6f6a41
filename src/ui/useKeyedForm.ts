import { useState } from 'react'

/** Form values with the idempotency key of exactly these values: any edit makes a new command. */
export function useKeyedForm<Values extends object>(initial: Values) {
  const [form, setForm] = useState(() => ({ values: initial, key: crypto.randomUUID() }))
  function change(edit: Partial<Values>) {
    const key = crypto.randomUUID()
    setForm(({ values }) => ({ values: { ...values, ...edit }, key }))
  }
  return { ...form, change }
}
