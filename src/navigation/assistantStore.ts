import { create } from 'zustand'
import { DEFAULT_LOCAL_ASSISTANT, type LocalAssistantSettings } from '../../shared/localAssistant'
import { SessionStore, sessionFingerprint } from '../state/session'
import type { DraftFields, DraftKind } from './assistantDrafts'
import type { NavigationTarget } from './navigationTarget'
import { WorkspaceStore } from './workspaceStore'

/** A tool's result, kept with the answer that it served. */
export type ToolSource = { name: string; title: string; at: string; data: unknown; arguments: unknown }

/** What the assistant offers; nothing happens until the user presses it. */
export type Proposal =
  | { kind: 'open'; title: string; target: NavigationTarget }
  | { kind: 'prepare'; title: string; action: DraftKind; fields: DraftFields }

export type AssistantMessage = {
  id: string
  role: 'user' | 'assistant'
  text: string
  /** Epoch milliseconds. */
  at: number
  /** Set when the server's assistant answered. */
  via?: 'server'
  sources?: ToolSource[]
  proposals?: Proposal[]
  /** Ids of guides. */
  guides?: string[]
  /** Loaded from the saved conversation. */
  restored?: true
}

type AssistantState = {
  open: boolean
  tab: 'chat' | 'learn' | 'search'
  /** The text in the question box. */
  prompt: string
  settings: LocalAssistantSettings
  /** The host keeps an access token for the local runtime. */
  hasToken: boolean
  busy: boolean
  /** Progress of the running question. */
  status: string
  /** The answer so far. */
  streaming: string
  error: string
  /** Whose conversation this is: see `conversationScope`. */
  scope: string
  /** The host's name for the saved conversation. */
  vaultScope: string
  /** Oldest first. */
  messages: AssistantMessage[]
  /** The running walk-through: a guide's id and the step's index. */
  training: { id: string; step: number } | null
  show(prompt?: string): void
  close(): void
  /** Starts a new conversation. */
  reset(scope: string): void
}

const conversation = () => ({
  prompt: '',
  busy: false,
  status: '',
  streaming: '',
  error: '',
  vaultScope: '',
  messages: [],
  training: null,
})

export const AssistantStore = create<AssistantState>()((set) => ({
  open: false,
  tab: 'chat',
  settings: DEFAULT_LOCAL_ASSISTANT,
  hasToken: false,
  scope: '',
  ...conversation(),
  show: (prompt = '') => set(prompt ? { open: true, prompt, tab: 'chat' } : { open: true }),
  close: () => set({ open: false }),
  reset: (scope) => set({ scope, ...conversation() }),
}))

/** Names the account, branch and rights that a question, answer or draft belongs to. */
export const conversationScope = () =>
  JSON.stringify([WorkspaceStore.getState().identity, sessionFingerprint(SessionStore.getState().session)])
