import { vi } from 'vitest'
import type { JsonValue, KestavForm, KestavRequest, KestavResponse } from '../../shared/ipc'
import type { CommandAcknowledgement, RecoveryRetryResult } from '../../shared/recovery'
import type { DesktopBridge } from './bridge'

type Answer = KestavResponse | ((request: KestavRequest) => KestavResponse)
type FakeHostSettings = {
  answer?: Answer
  /** What the host answers when a saved command is re-sent. */
  saved?: RecoveryRetryResult
  /** An older host without the review of saved commands. */
  withoutRecovery?: boolean
  /** The element that has the focus: what its `closest` finds. */
  focusedForm?: object | null
}

/** For unit tests: the host's side of the bridge, and what the page sent to it. Undo with `vi.unstubAllGlobals`. */
export function fakeHost({ answer, saved, withoutRecovery, focusedForm = null }: FakeHostSettings = {}) {
  const requests: KestavRequest[] = []
  const forms: KestavForm[] = []
  const acknowledged: CommandAcknowledgement[] = []
  const savedForms: unknown[] = []
  const calls: string[] = []
  const reply = answer ?? { ok: true, status: 200, data: { success: true } }
  const recovery = {
    list: async () => ({ available: true, items: [] }),
    retry: async () => {
      if (!saved) throw new Error('nothing saved')
      return saved
    },
    acknowledge: async (command: CommandAcknowledgement) => {
      acknowledged.push(command)
    },
  }
  const bridge = {
    kestav: {
      request: async (request: KestavRequest) => {
        requests.push(request)
        return typeof reply === 'function' ? reply(request) : reply
      },
      submitForm: async (form: KestavForm) => {
        forms.push(form)
        return typeof reply === 'function' ? reply({ method: 'POST', path: form.path }) : reply
      },
      clearSession: async () => {
        calls.push('clearSession')
      },
    },
    config: {
      rememberIdentity: async (identity: object) => {
        calls.push(`remember ${JSON.stringify(identity)}`)
      },
    },
    print: { open: async (request: object) => void calls.push(`print ${JSON.stringify(request)}`) },
    app: { openInKestav: async (path: string) => void calls.push(`open ${path}`) },
    ...(!withoutRecovery && { customerRecovery: recovery, stockRecovery: recovery }),
  }
  const page = Object.assign(new EventTarget(), { activeElement: { closest: () => focusedForm } })
  page.addEventListener('kestav:form-saved', (event) => savedForms.push((event as CustomEvent).detail))
  vi.stubGlobal('document', page)
  vi.stubGlobal('kestavDesktop', bridge as unknown as DesktopBridge)
  return { requests, forms, acknowledged, savedForms, calls }
}

export const success = (data: JsonValue, more: object = {}): KestavResponse => ({
  ok: true,
  status: 200,
  data,
  ...more,
})
export const httpFailure = (status: number, data: JsonValue = null): KestavResponse => ({
  ok: false,
  failure: 'http',
  status,
  data,
})
