import { create } from 'zustand'
import { useCommand } from '../../../ui/writes/useCommand'

/**
 * Keys of the commands that this page is sending or has brought to an end. The host keeps each until its end is known;
 * these are not lost.
 */
export const OwnCommandsStore = create<{ keys: readonly string[] }>()(() => ({ keys: [] }))

const own = (key: string) => OwnCommandsStore.setState(({ keys }) => ({ keys: [...keys, key] }))
const disown = (key: string) =>
  OwnCommandsStore.setState(({ keys }) => ({ keys: keys.filter((other) => other !== key) }))

/** A command about a customer. The host writes it down before it leaves, and lists it if its end stays unknown. */
export const useCustomerCommand = <Body, Result>(options: Parameters<typeof useCommand<Body, Result>>[1]) =>
  useCommand<Body, Result>('customer', {
    ...options,
    async send(command) {
      own(command.key)
      try {
        return await options.send(command)
      } catch (error) {
        disown(command.key)
        throw error
      }
    },
  })
