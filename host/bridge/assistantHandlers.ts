import type { MainWindow } from '../../platform/types'
import type { Handlers } from '../../shared/channels'
import { transcriptionInputSchema } from '../../shared/ipc'
import { localChatSchema, localHistorySchema, localProbeSchema, localSaveSchema } from '../../shared/localAssistant'
import {
  assistantPublicSettings,
  assistantSettings,
  assistantToken,
  configureAssistant,
  loadAssistantHistory,
  saveAssistantHistory,
} from '../assistant/localAssistant'
import {
  chatLocalAssistant,
  probeLocalAssistant,
  transcribeLocal,
  warmLocalAssistant,
} from '../assistant/localAssistantRuntime'
import { checked } from '../basics/checked'

const WARM_LIMIT_MS = 60_000

/** One question or recording at a time; whatever ends the page ends it too. */
export function assistantHandlers(main: MainWindow): Handlers['assistant'] {
  let running: AbortController | null = null

  async function alone<T>(busy: string, run: (signal: AbortSignal) => Promise<T>): Promise<T> {
    if (running) throw new Error(busy)
    const own = new AbortController()
    running = own
    try {
      return await run(own.signal)
    } finally {
      if (running === own) running = null
    }
  }
  function cancel(): void {
    running?.abort()
    running = null
  }
  main.on('pageDestroyed', cancel)

  return {
    settings: assistantPublicSettings,
    async configure(argument) {
      const save = checked(localSaveSchema, argument)
      cancel()
      return configureAssistant(save)
    },
    async probe(argument) {
      const { settings, token } = checked(localProbeSchema, argument)
      return probeLocalAssistant({ settings, token: token || (await assistantToken(settings)) })
    },
    async chat(argument) {
      const chat = checked(localChatSchema, argument)
      return alone('انتظر انتهاء الإجابة الحالية أو أوقفها', async (signal) => {
        const settings = await assistantSettings()
        const token = await assistantToken(settings)
        return chatLocalAssistant(settings, chat, { token, signal }, (text) => main.push('assistant', 'onDelta', text))
      })
    },
    async warm() {
      const settings = await assistantSettings()
      try {
        const token = await assistantToken(settings)
        await warmLocalAssistant(settings, { token, signal: AbortSignal.timeout(WARM_LIMIT_MS) })
      } catch {
        // The question that follows says what is wrong.
      }
    },
    cancel: async () => cancel(),
    historyLoad: loadAssistantHistory,
    historySave: async (argument) => saveAssistantHistory(checked(localHistorySchema, argument)),
    async transcribe(argument) {
      const recording = checked(transcriptionInputSchema, argument)
      return alone('انتظر انتهاء الطلب الحالي أو أوقفه', async (signal) =>
        transcribeLocal(await assistantSettings(), recording, { signal }),
      )
    },
  }
}
