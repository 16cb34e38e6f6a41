import { useShallow } from 'zustand/react/shallow'
import type { Permission } from '../../../../shared/session'
import { SessionStore } from '../../../state/session'

/** What the menu of a row and the drawer can start for one order. */
export type OrderAction =
  'details' | 'pay' | 'edit' | 'status' | 'agent' | 'shipping' | 'receipt' | 'print' | 'return' | 'cancel'
export type OnOrderAction = (action: OrderAction, orderId: number) => void

export type OrderRights = { manage: boolean; return: boolean; print: boolean; pay: boolean; cancel: boolean }

/** The record keeps its identity while the rights are the same. */
export const useOrderRights = (): OrderRights =>
  SessionStore(
    useShallow(({ session }) => {
      const may = (key: Permission) => session?.permissions.includes(key) ?? false
      return {
        manage: may('manage_orders'),
        return: may('return_orders'),
        print: may('print_pos_invoice'),
        pay: may('pay_orders'),
        cancel: may('delete_orders'),
      }
    }),
  )
