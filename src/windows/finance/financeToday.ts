import { formatDateTime } from '../../format'

/** The date in Baghdad, whatever the device's own zone. */
export const financeToday = (): string => formatDateTime(new Date()).slice(0, 10)
