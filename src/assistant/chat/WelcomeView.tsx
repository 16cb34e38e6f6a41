import { Bot, GraduationCap, Link2 } from 'lucide-react'
import { AssistantStore } from '../../navigation/assistantStore'
import { PageDetailsStore } from '../../navigation/pageDetails'
import { ShellPanelStore } from '../../state/shellPanels'
import { WindowStore } from '../../state/windows'
import { Sentence } from '../../ui/Sentence'
import { AssistantAlerts } from '../alerts/AssistantAlerts'
import { pickSuggestions } from '../search/suggestions'

/** Stands where the conversation will be. */
export function WelcomeView() {
  const window = WindowStore((s) => s.active)
  const details = PageDetailsStore((s) => (window ? s.details[window] : undefined))
  return (
    <div className="assistant-welcome">
      <span className="k-tile" data-accent="violet">
        <Bot className="i" />
      </span>
      <h3>شلون أساعدك بشغلك؟</h3>
      <AssistantAlerts />
      <p>أشرح الخطوات، أبحث ضمن صلاحياتك، وأجهّز مقترحات للمراجعة.</p>
      {pickSuggestions(window, details).map(({ text, learn }) => (
        <button
          key={text}
          type="button"
          className="suggestion"
          onClick={() => (learn ? AssistantStore.setState({ tab: 'learn' }) : AssistantStore.getState().show(text))}
        >
          {learn && <GraduationCap className="i s" />}
          <span>
            <Sentence text={text} />
          </span>
        </button>
      ))}
      <button type="button" className="k-link" onClick={ShellPanelStore.getState().openAssistantSettings}>
        <Link2 className="i s" />
        ربط Ollama أو LM Studio
      </button>
    </div>
  )
}
