import type { KestavResponse } from '../../../shared/ipc'
import { oneAtATime } from '../../basics/oneAtATime'
import type { ContextProvider } from '../offlineContext'
import { rejected } from './journalReplies'

type Work = () => Promise<KestavResponse>

/** Gives a way to run commands one after the other, each for who has asked for it: nobody sends another one's. */
export function forAsker(context: ContextProvider): (work: Work) => Promise<KestavResponse> {
  const inTurn = oneAtATime()
  return (work) => {
    const asker = context()?.id
    return inTurn(async () => {
      const current = context()?.id
      return current === undefined || current === asker ? work() : CHANGED
    })
  }
}

const CHANGED = rejected('تغيّرت جلسة الدخول؛ لم تُرسل العملية.')
