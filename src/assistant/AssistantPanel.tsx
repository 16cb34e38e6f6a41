import { Bot, Settings, X } from 'lucide-react'
import { type ReactNode, useEffect, useLayoutEffect, useRef } from 'react'
import { AssistantStore, conversationScope } from '../navigation/assistantStore'
import { WorkspaceStore } from '../navigation/workspaceStore'
import { useGlobalShortcuts } from '../shell/frame/shortcuts'
import { SessionStore } from '../state/session'
import { anyShellOverlayOpen, ShellPanelStore } from '../state/shellPanels'
import { WindowStore } from '../state/windows'
import { useReturnFocus } from '../ui/dialogs/returnFocus'
import { IconButton } from '../ui/IconButton'
import { useEscape, useKeyLayer } from '../ui/keys/keyLayers'
import { pressedOnce } from '../ui/keys/pressedOnce'
import { useRead } from '../ui/lists/useRead'
import { watchErrorToasts } from './alerts/errorNotes'
import { assistantSettingsQuery } from './assistantSettings'
import { ChatTab } from './chat/ChatTab'
import { beginConversation, restoreConversation, warmModel } from './conversation'
import { cancelAssistant } from './engine/askAssistant'
import { pageContext } from './engine/pageContext'
import { LearnTab } from './guides/LearnTab'
import { TrainingOverlay } from './guides/TrainingOverlay'
import { DataSearchTab } from './search/DataSearchTab'
import './assistant.css'

/** The assistant's place in the frame, beside the windows. */
export function AssistantPanel() {
  const open = AssistantStore((s) => s.open)
  const scope = useConversation()
  // Until the effect has run, the store still holds the conversation of the previous account.
  const isOwn = AssistantStore((s) => s.scope === scope)
  useWarmModel(open)
  useEffect(watchErrorToasts, [])
  useGlobalShortcuts({ 'ctrl+shift+a': toggleAssistant })
  return (
    <>
      <button
        type="button"
        className="kestav-assistant-dock"
        dir="rtl"
        aria-label="فتح مساعد كيستاف"
        title="مساعد كيستاف · Ctrl+Shift+A"
        aria-expanded={open}
        onClick={pressedOnce(toggleAssistant)}
      >
        <Bot className="i s" />
        <span>المساعد</span>
      </button>
      {open && isOwn && <OpenPanel scope={scope} />}
      {isOwn && <TrainingOverlay />}
    </>
  )
}

const toggleAssistant = () => AssistantStore.setState(({ open }) => ({ open: !open }))

/** Binds the conversation to the account, branch and rights, and tells which that is. */
function useConversation(): string {
  const identity = WorkspaceStore((s) => s.identity)
  const hasSession = SessionStore((s) => s.session !== null)
  // The scope is made of both; read through the hook so that a change draws the panel anew.
  const scope = SessionStore(() => conversationScope())
  const { data } = useRead(assistantSettingsQuery)
  const remembers = data?.settings.remember === true
  useLayoutEffect(() => {
    if (data) AssistantStore.setState(data)
  }, [data])
  useEffect(() => beginConversation(scope), [scope])
  useEffect(() => () => void cancelAssistant(), [])
  // biome-ignore lint/correctness/useExhaustiveDependencies: every scope has a saved conversation of its own
  useEffect(() => {
    if (remembers && hasSession && identity) void restoreConversation()
  }, [scope, identity, hasSession, remembers])
  return scope
}

function useWarmModel(open: boolean) {
  const model = AssistantStore(({ settings }) => (settings.enabled ? settings.model : ''))
  useEffect(() => {
    if (open && model) warmModel(model)
  }, [open, model])
}

const TABS = { chat: 'المحادثة', learn: 'علّمني', search: 'بحث البيانات' } as const
const CONTENT: Record<keyof typeof TABS, () => ReactNode> = { chat: ChatTab, learn: LearnTab, search: DataSearchTab }

function OpenPanel({ scope }: { scope: string }) {
  const panel = useRef<HTMLElement>(null)
  const tab = AssistantStore((s) => s.tab)
  const isLocal = AssistantStore((s) => s.settings.enabled)
  WindowStore((s) => s.active)
  const { close } = AssistantStore.getState()
  const Content = CONTENT[tab]
  useReturnFocus(panel)
  useEscape('assistant', true, close)
  useKeyLayer('assistant', true, ({ key, code, ctrlKey, metaKey }) => {
    const saves = (ctrlKey || metaKey) && (code === 'KeyS' || key === 'Enter')
    // Typed here, it must not save the window underneath.
    return saves && !anyShellOverlayOpen() && panel.current?.contains(document.activeElement) ? 'taken' : 'below'
  })
  return (
    <aside
      ref={panel}
      // Named so that whoever looks for what is open finds it.
      {...{ role: 'complementary' }}
      className="kestav-assistant-panel"
      dir="rtl"
      aria-label="مساعد كيستاف"
    >
      <header>
        <span className="k-tile" data-accent="violet">
          <Bot className="i" />
        </span>
        <div className="k-grow">
          <h2>مساعد كيستاف</h2>
          <p>
            {pageContext().page} · {isLocal ? 'ذكاء محلي' : 'الدليل والتعليم'}
          </p>
        </div>
        <IconButton label="إعدادات المساعد المحلي" onClick={ShellPanelStore.getState().openAssistantSettings}>
          <Settings className="i" />
        </IconButton>
        <IconButton label="إغلاق مساعد كيستاف" onClick={close}>
          <X className="i" />
        </IconButton>
      </header>
      <nav className="k-seg fill" aria-label="أقسام المساعد">
        {(Object.keys(TABS) as (keyof typeof TABS)[]).map((id) => (
          <button key={id} type="button" aria-pressed={id === tab} onClick={() => AssistantStore.setState({ tab: id })}>
            {TABS[id]}
          </button>
        ))}
      </nav>
      <Content key={`${tab} ${scope}`} />
    </aside>
  )
}
