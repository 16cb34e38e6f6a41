import { CircleHelp, LoaderCircle, Trash2 } from 'lucide-react'
import { useLayoutEffect, useRef, useState } from 'react'
import { KEEP_CLEAR } from '../../marks'
import { AssistantStore } from '../../navigation/assistantStore'
import { ShellPanelStore } from '../../state/shellPanels'
import { ConfirmDialog } from '../../ui/dialogs/ConfirmDialog'
import { Sentence } from '../../ui/Sentence'
import { explainPage } from '../alerts/errorNotes'
import { clearConversation } from '../conversation'
import { AssistantComposer } from './AssistantComposer'
import { ChatMessage } from './ChatMessage'
import { WelcomeView } from './WelcomeView'
import './chat.css'

/** The conversation, and the box in which it goes on. */
export function ChatTab() {
  const messages = AssistantStore((s) => s.messages)
  const busy = AssistantStore((s) => s.busy)
  const status = AssistantStore((s) => s.status)
  const streaming = AssistantStore((s) => s.streaming)
  const error = AssistantStore((s) => s.error)
  const [clearing, setClearing] = useState(false)
  const content = useRef<HTMLDivElement>(null)
  // biome-ignore lint/correctness/useExhaustiveDependencies: follows the conversation
  useLayoutEffect(() => {
    const { current } = content
    // The welcome begins at its top, also after a long conversation was cleared.
    if (current) current.scrollTop = messages.length || error ? current.scrollHeight : 0
  }, [messages.length, busy, streaming, error])
  return (
    <>
      {/* biome-ignore lint/a11y/noNoninteractiveTabindex: it scrolls by keyboard */}
      <div ref={content} className="assistant-content" tabIndex={0} role="log" aria-label="المحادثة">
        {messages.length ? (
          messages.map((message) => <ChatMessage key={message.id} message={message} />)
        ) : (
          <WelcomeView />
        )}
        {busy && streaming && (
          <article className="assistant-message" aria-live="off">
            <small>كيستاف · يكتب الآن</small>
            <p dir="auto">
              <Sentence text={streaming} />
            </p>
          </article>
        )}
        {busy && (
          <p className="assistant-status" role="status">
            <LoaderCircle className="i s k-spin" />
            {status}
          </p>
        )}
        {error && (
          <div className="k-note" data-tone="danger" role="alert">
            <span className="k-grow">{error}</span>
            <button type="button" className="k-btn sm" onClick={ShellPanelStore.getState().openAssistantSettings}>
              إعدادات الربط
            </button>
          </div>
        )}
      </div>
      <div className="assistant-foot" {...KEEP_CLEAR}>
        <div className="k-toolbar">
          <button type="button" className="k-btn quiet sm" onClick={explainPage}>
            <CircleHelp className="i" />
            اشرح الصفحة / الخطأ
          </button>
          <button
            type="button"
            className="k-btn quiet sm"
            disabled={!messages.length || busy}
            onClick={() => setClearing(true)}
          >
            <Trash2 className="i" />
            مسح المحادثة
          </button>
        </div>
        <AssistantComposer />
      </div>
      <ConfirmDialog
        open={clearing}
        title="مسح محادثة المساعد"
        message="يمسح محادثة هذا الحساب ونطاقه من الجلسة، ومن الحفظ المحلي إذا كان متاحاً. تقدم التعليم يبقى محفوظاً."
        confirmLabel="مسح المحادثة"
        tone="danger"
        busy={false}
        onConfirm={() => {
          setClearing(false)
          void clearConversation()
        }}
        onClose={() => setClearing(false)}
      />
    </>
  )
}
