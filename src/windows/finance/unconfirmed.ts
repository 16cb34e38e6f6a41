import { toApiError } from '../../api/errors'
import { isOutcomeOpen } from '../../ui/failures'

/**
 * No answer, or none that can be read. A failure that the server itself reports is a clear one here: shifts and snapshots
 * are guarded by their state, and go on from a fresh read.
 */
export const isUnconfirmed = (error: unknown): boolean => isOutcomeOpen(error) && toApiError(error).kind !== 'server'
