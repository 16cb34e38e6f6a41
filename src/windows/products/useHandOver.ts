import { useState } from 'react'

/**
 * What one view asks another to show. It is forgotten when another user, branch or right comes: the record may not
 * exist there, or not be his to see.
 */
export function useHandOver<Value>(scope: string) {
  const [held, setHeld] = useState<{ scope: string; value: Value } | null>(null)
  const hand = (value: Value | null) => setHeld(value === null ? null : { scope, value })
  return [held?.scope === scope ? held.value : null, hand] as const
}
