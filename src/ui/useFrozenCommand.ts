import { useState } from 'react'
import { isOutcomeOpen } from './failures'

type Command<Body> = { key: string; body: Body }

/**
 * Keeps a command and its key together until the server has said how it ended. After a lost answer the same command is
 * sent again, word for word, so that it is carried out once; any clear answer lets it go. `isOpen` tells which failures
 * leave that open.
 */
export function useFrozenCommand<Body>(isOpen = isOutcomeOpen) {
  const [frozen, setFrozen] = useState<Command<Body> | null>(null)
  return {
    /** The command whose end is not known: its fields can't be changed now. */
    frozen,
    async send<Result>(body: Body, request: (command: Command<Body>) => Promise<Result>): Promise<Result> {
      const command = frozen ?? { key: crypto.randomUUID(), body }
      try {
        const result = await request(command)
        setFrozen(null)
        return result
      } catch (error) {
        setFrozen(isOpen(error) ? command : null)
        throw error
      }
    },
    /** The user gives it up. */
    release: () => setFrozen(null),
  }
}
