import { useState } from 'react'
import { useScopeChange } from '../../state/session'

/**
 * For the totals above a list: what the server last said. A page that can't be loaded takes none of them away; a 0 in
 * their place would be believed.
 */
export function useLastReply<Reply>(reply: Reply | undefined): Reply | undefined {
  const [last, setLast] = useState(reply)
  // Another branch has other totals.
  useScopeChange(() => setLast(undefined))
  if (reply !== undefined && reply !== last) setLast(reply)
  return reply ?? last
}
