import { GraduationCap } from 'lucide-react'
import { useState } from 'react'
import type { Guide } from '../../navigation/guide'
import { navigateTo } from '../../navigation/navigateTo'
import { WindowStore } from '../../state/windows'
import { SearchField } from '../../ui/fields/SearchField'
import { searchGuides, visibleGuides } from './searchGuides'
import { loadTrainingProgress, startTraining } from './training'
import './guides.css'

/** The guides, which need no model. */
export function LearnTab() {
  const active = WindowStore((s) => s.active)
  const [text, setText] = useState('')
  const [openId, setOpenId] = useState<string | null>(null)
  const progress = loadTrainingProgress()
  const all = visibleGuides()
  const guides = text.trim()
    ? searchGuides(text, active)
    : [...all.filter(({ window }) => window === active), ...all.filter(({ window }) => window !== active)]
  return (
    <div className="assistant-content assistant-learn">
      <SearchField
        autoFocus
        label="بحث دليل كيستاف"
        placeholder="شلون أضيف منتج؟ شلون أسوي سند؟"
        value={text}
        onChange={setText}
      />
      <p className="hint">
        الدليل مدمج مع نسخة البرنامج، ويعمل بدون تشغيل نموذج. تقدّم التعليم محفوظ لهذا الحساب والنطاق.
      </p>
      <ul>
        {guides.map((guide) => (
          <GuideEntry
            key={guide.id}
            guide={guide}
            done={progress[guide.id] ?? 0}
            open={guide.id === openId}
            onToggle={() => setOpenId(guide.id === openId ? null : guide.id)}
          />
        ))}
      </ul>
      {guides.length === 0 && (
        <p className="k-state" role="status">
          لا يوجد دليل مطابق. جرّب كلمة أخرى.
        </p>
      )}
    </div>
  )
}

type GuideEntryProps = { guide: Guide; done: number; open: boolean; onToggle: () => void }

const GuideEntry = ({ guide, done, open, onToggle }: GuideEntryProps) => (
  <li className="guide">
    <button type="button" className="title" aria-expanded={open} onClick={onToggle}>
      <GraduationCap className="i" />
      <span className="k-grow">{guide.title}</span>
      <small>
        {done > 0 ? `${Math.min(done, guide.steps.length)}/${guide.steps.length}` : `${guide.steps.length} خطوات`}
      </small>
    </button>
    {open && (
      <div className="steps">
        <ol>
          {guide.steps.map(({ title, text }) => (
            <li key={title}>
              <b>{title}</b>
              <p>{text}</p>
            </li>
          ))}
        </ol>
        <div className="k-toolbar">
          <button type="button" className="k-btn primary sm" onClick={() => startTraining(guide)}>
            علّمني خطوة بخطوة
          </button>
          <button type="button" className="k-btn sm" onClick={() => navigateTo({ window: guide.window })}>
            فتح القسم
          </button>
        </div>
      </div>
    )}
  </li>
)
