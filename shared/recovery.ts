import { z } from 'zod'
import { type KestavRequest, type KestavResponse, uuidSchema } from './ipc'

/** Closes a journalled command that the server has confirmed. */
export const commandAcknowledgementSchema = z.strictObject({
  key: uuidSchema,
  path: z.string().max(300),
  scope: z.string().regex(/^[0-9a-f]{64}$/),
})
export type CommandAcknowledgement = z.infer<typeof commandAcknowledgementSchema>

export type SavedCommand = {
  key: string
  request: KestavRequest
  created: number
  state: 'confirmed' | 'uncertain'
  /** The server refused the last re-send: a new command for the same target may replace this one. */
  refused?: true
}
export type RecoveryCommandList = { available: boolean; items: SavedCommand[]; error?: string }
export type RecoveryRetryResult = { request: KestavRequest; response: KestavResponse }
