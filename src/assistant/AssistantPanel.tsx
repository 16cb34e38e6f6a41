import { Bot, Hourglass, X } from 'lucide-react'
import { useEffect } from 'react'
import { AssistantStore, conversationScope } from '../navigation/assistantStore'
import { WorkspaceStore } from '../navigation/workspaceStore'
import { useGlobalShortcuts } from '../shell/shortcuts'
import { SessionStore } from '../state/session'
import { anyShellOverlayOpen } from '../state/shellPanels'
import { IconButton } from '../ui/IconButton'
import { useEscape, useKeyLayer } from '../ui/keyLayers'

/** The assistant's place in the frame, beside the windows. */
export function AssistantPanel() {
  const open = AssistantStore((s) => s.open)
  const isTraining = AssistantStore((s) => s.training !== null)
  useConversationScope()
  useGlobalShortcuts({ 'ctrl+shift+a': toggleAssistant })
  useEscape('assistant', open, AssistantStore.getState().close)
  useKeyLayer('guide', isTraining && !open, ({ key }) => {
    if (key !== 'Escape' || anyShellOverlayOpen()) return 'below'
    AssistantStore.setState({ training: null })
    return 'taken'
  })
  return (
    <>
      <button
        type="button"
        className="kestav-assistant-dock"
        dir="rtl"
        aria-label="فتح مساعد كيستاف"
        title="مساعد كيستاف · Ctrl+Shift+A"
        aria-expanded={open}
        onClick={toggleAssistant}
      >
        <Bot className="i s" />
        <span>المساعد</span>
      </button>
      {open && <OpenPanel />}
    </>
  )
}

const toggleAssistant = () => AssistantStore.setState(({ open }) => ({ open: !open }))

function OpenPanel() {
  return (
    <aside
      // Named so that whoever looks for what is open finds it.
      {...{ role: 'complementary' }}
      className="kestav-assistant-panel"
      dir="rtl"
      aria-label="مساعد كيستاف"
    >
      <header>
        <Bot className="i" />
        <h2 className="k-grow">مساعد كيستاف</h2>
        <IconButton label="إغلاق مساعد كيستاف" size="small" onClick={AssistantStore.getState().close}>
          <X className="i s" />
        </IconButton>
      </header>
      <div className="k-state flex-1">
        <Hourglass className="i" />
        <b>هذا القسم غير متوفر في هذه النسخة بعد</b>
      </div>
    </aside>
  )
}

/** Another user, branch or set of rights starts a conversation of its own. */
function useConversationScope() {
  const identity = WorkspaceStore((s) => s.identity)
  const session = SessionStore((s) => s.session)
  // biome-ignore lint/correctness/useExhaustiveDependencies: the scope is made of both
  useEffect(() => {
    const scope = conversationScope()
    if (scope !== AssistantStore.getState().scope) AssistantStore.getState().reset(scope)
  }, [identity, session])
}
