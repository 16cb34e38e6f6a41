import { ClipboardList, ExternalLink, Truck, Undo2 } from 'lucide-react'
import type { ComponentType } from 'react'

/** An icon of the set; the class `i` gives it its size and stroke. */
export type Icon = ComponentType<{ className?: string }>

// Drawn for reading from the left: turned round here, so that whoever uses a window's icon needn't know.
export const OrdersIcon: Icon = ({ className = '' }) => <ClipboardList className={`${className} flip`} />
export const ShippingIcon: Icon = ({ className = '' }) => <Truck className={`${className} flip`} />
export const ReturnIcon: Icon = ({ className = '' }) => <Undo2 className={`${className} flip`} />
export const OpenOutsideIcon: Icon = ({ className = '' }) => <ExternalLink className={`${className} flip`} />
