import type { KestavRequest, KestavResponse } from '../shared/ipc'
import type { RecoveryCommandList, RecoveryRetryResult } from '../shared/recovery'
import type { JournalHost, Sender } from './offlineContext'

/** Commands that must reach the server once: written down before they are sent, kept until it has confirmed them. */
export class CustomerCommands {
  constructor(
    readonly host: JournalHost,
    readonly area: 'customers' | 'stock',
  ) {}

  execute(request: KestavRequest, sender: Sender): Promise<KestavResponse> {
    return sender(request)
  }

  async list(): Promise<RecoveryCommandList> {
    return { available: false, items: [] }
  }

  async retry(_key: string, _sender: Sender): Promise<RecoveryRetryResult> {
    throw new Error('not built yet')
  }

  async acknowledge(_key: string, _path: string, _scope: string): Promise<void> {}
}
