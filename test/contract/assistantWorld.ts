/*
 * Builds the surroundings for assistant tests: the page's engine talks through a bridge to the
 * host's handlers, which reach a test server and a local runtime over the wire. Session requests
 * are signed with the current user's cookie, and text pushed by the host is handed to the bridge's
 * listeners. A caller configures first, then begins a conversation, asks, and closes at the end.
 * The page's stores are global, so begin has to clear what an earlier conversation left.
 */
import { createLocalRuntime, MODEL } from '../../dev/runtime/localRuntime'
import { assistantHandlers } from '../../host/bridge/assistantHandlers'
import { setServerUrl } from '../../host/system/config'
import type { DesktopBridge } from '../../src/api/bridge'
import { askAssistant } from '../../src/assistant/engine/askAssistant'
import { AssistantStore, conversationScope } from '../../src/navigation/assistantStore'
import { PageDetailsStore } from '../../src/navigation/pageDetails'
import { WindowStore } from '../../src/state/windows'
import { testDesktop, testUserData } from '../host/testDesktop'
import { createWorld } from './world'

type Settings = Parameters<DesktopBridge['assistant']['configure']>[0]['settings']

/** The page's engine, the host's half of the assistant, a company, and a runtime that stands for the user's own. */
export async function createAssistantWorld() {
  // The awaits in this array run one after another, not side by side.
  const [world, runtime, data] = [await createWorld(), await createLocalRuntime(), await testUserData()]
  const { desktop } = testDesktop()
  // Kept before the method is replaced below; the wrapper would otherwise call itself without end.
  const { request } = desktop.session
  // The request wrapper reads this at each call, so signing in as someone else takes effect from
  // the next request.
  let user = 'zainab.k'
  desktop.session.request = (url, sent) =>
    request(url, { ...sent, headers: { ...sent.headers, cookie: world.server.signIn(user) } })
  const listeners = new Set<(piece: string) => void>()
  // Group and event are ignored: whatever the host pushes reaches the listeners as text.
  desktop.main.push = (_group, _event, piece) => {
    for (const listener of listeners) listener(String(piece))
  }
  await setServerUrl(world.server.url)
  const bridge = {
    ...assistantHandlers(desktop.main),
    onDelta(listener: (piece: string) => void) {
      listeners.add(listener)
      // Gives back the function that ends the subscription; void hides the boolean from delete.
      return () => void listeners.delete(listener)
    },
  } as DesktopBridge['assistant']
  Object.assign(globalThis.kestavDesktop ?? {}, { assistant: bridge })

  return {
    ...world,
    runtime,
    bridge,
    folder: data.folder,
    async signIn(name: string) {
      // This method replaces the one spread in from world, and changes both sides: the host's
      // cookie here, and the world's own sign-in below.
      user = name
      await world.signIn(name)
    },
    /** Saves the settings as the settings window does. */
    async configure(settings: Settings = {}, token?: string) {
      const { port, speechPort } = runtime
      // The given settings come last and win, so configure({ enabled: false }) switches off while
      // the rest stays filled in.
      const all = { enabled: true, model: MODEL, port, speechPort, ...settings }
      AssistantStore.setState(await bridge.configure({ settings: all, token }))
    },
    /** A new conversation in a window, which may show one record. */
    begin(active: typeof WindowStore extends { getState(): { active: infer Id } } ? Id : never = null, id?: number) {
      AssistantStore.getState().reset(conversationScope())
      WindowStore.setState({ active })
      // Details are set only with both a window and an id; otherwise those of the previous
      // conversation are cleared.
      const details = active && id ? { [active]: { record: { id, name: 'سجل' } } } : {}
      PageDetailsStore.setState({ details })
      runtime.received.length = 0
    },
    /** What stands in the conversation after the question. */
    async ask(question: string, image?: string) {
      await askAssistant(question, image)
      const { messages, error, busy, streaming, status } = AssistantStore.getState()
      // If the question failed, the last message isn't the assistant's, and answer is undefined
      // beside the error.
      const last = messages.at(-1)
      return { answer: last?.role === 'assistant' ? last : undefined, error, busy, streaming, status }
    },
    async close() {
      await Promise.all([world.close(), runtime.close(), data.remove()])
    },
  }
}

/** The tools that the model was offered first, without the application's own. */
export function offeredTools(received: { path: string; body: string }[]): string[] {
  // One question can lead to several chat requests; the first shows the choice made before any
  // tool ran.
  const first = received.find(({ path }) => path === '/api/chat')
  const { tools = [] }: { tools?: { function: { name: string } }[] } = JSON.parse(first?.body ?? '{}')
  return tools.map((tool) => tool.function.name).filter((name) => !name.startsWith('kestav_'))
}
