import { useState } from 'react'
import { create } from 'zustand'
import { toApiError } from '../../../api/errors'
import { isOutcomeOpen } from '../../../ui/failures'

/**
 * Keys of the commands that this page is sending or has brought to an end. The host keeps each until its end is known;
 * these are not lost.
 */
export const OwnCommandsStore = create<{ keys: readonly string[] }>()(() => ({ keys: [] }))

const own = (key: string) => OwnCommandsStore.setState(({ keys }) => ({ keys: [...keys, key] }))
const disown = (key: string) =>
  OwnCommandsStore.setState(({ keys }) => ({ keys: keys.filter((other) => other !== key) }))

/** The command is over: neither the host nor the server will hear of it again. */
const isRefusedForGood = (error: unknown) => [400, 404, 409, 422].includes(toApiError(error).status ?? 0)

type Command<Body> = {
  key: string
  /** What was sent when the answer was lost: it is all that may be sent under the key. */
  frozen: Body | null
  /** The host may still hold what was sent under the key. */
  isKept: boolean
}

const newCommand = () => ({ key: crypto.randomUUID(), frozen: null, isKept: false })

/** One command about a customer at a time, under the key with which the host writes it down before it leaves. */
export function useCustomerCommand<Body>() {
  const [command, setCommand] = useState<Command<Body>>(newCommand)
  const { key, frozen, isKept } = command
  return {
    frozen,
    async send<Result>(body: Body, request: (body: Body, key: string) => Promise<Result>): Promise<Result> {
      const sent = frozen ?? body
      own(key)
      try {
        const result = await request(sent, key)
        setCommand(newCommand())
        return result
      } catch (error) {
        disown(key)
        const isRefused = isRefusedForGood(error)
        // The host drops what is refused at once. A repeat that is refused stays there, and its key with it.
        if (isRefused && isKept) setCommand(newCommand())
        else setCommand({ key, frozen: isOutcomeOpen(error) ? sent : null, isKept: !isRefused })
        throw error
      }
    },
  }
}

export const REPEAT_OR_REVIEW =
  'لم يتأكد وصول نتيجة الحفظ؛ أعد نفس المحاولة. بعد إعادة تشغيل البرنامج راجع طلبات الحفظ المحفوظة في صفحة العملاء.'
