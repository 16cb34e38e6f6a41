import type { Guide } from '../../navigation/guide'
import { canOpenWindow } from '../../navigation/windowAccess'
import { SessionStore } from '../../state/session'
import type { WindowId } from '../../state/windows'
import { GuideLibrary } from './guideLibrary'

const FOUND_LIMIT = 6

/** The guides whose window the user may open. */
export function visibleGuides(): Guide[] {
  const { session } = SessionStore.getState()
  return GuideLibrary.filter((guide) => canOpenWindow(guide.window, session))
}

/** Leaves digits and punctuation alone, unlike the other searches. */
export const normalizeGuideText = (text: string): string =>
  text
    .toLowerCase()
    .replace(/[أإآٱ]/g, 'ا')
    .replaceAll('ى', 'ي')
    .replaceAll('ة', 'ه')
    .replace(/[\u064b-\u065f\u0640]/g, '')

/** What people ask with where no guide is written so. */
const SPOKEN: Record<string, string> = {
  'pos-sale': 'أبيع',
  'supplier-payment': 'أسدد أدفع',
  'purchase-create': 'أشتري',
  'stock-transfer': 'أحول أنقل',
  'reports-read': 'تقارير',
  'section-employees': 'موظف جديد راتب رواتب إجازة سلفة دوام حضور',
  'section-branches': 'فرع جديد',
}

const entries = new Map(
  GuideLibrary.map(({ id, title, keywords, steps }) => [
    id,
    {
      title: normalizeGuideText(title),
      subject: normalizeGuideText([title, keywords, SPOKEN[id]].join(' ')),
      steps: normalizeGuideText(steps.map((step) => step.text).join(' ')),
    },
  ]),
)

/** A guide that is about the word comes before one that only mentions it, and one about nothing else before both. */
function scoreOf(word: string, id: string): number {
  const entry = entries.get(id)
  if (!entry?.subject.includes(word)) return entry?.steps.includes(word) ? 0.5 : 0
  return entry.title.includes(word) ? 1 + 0.3 / entry.title.split(' ').length : 1
}

/** The guides that a question is about, the best first; those of the window on screen win a tie. */
export function searchGuides(query: string, active: WindowId | null): Guide[] {
  const words = normalizeGuideText(query)
    // A question's last word is found in spite of its mark.
    .split(/[\s؟?!.,،؛]+/)
    .filter((word) => word.length > 1)
  return visibleGuides()
    .map((guide) => {
      const found = words.reduce((sum, word) => sum + scoreOf(word, guide.id), 0)
      return { guide, found, score: found + (guide.window === active ? 0.2 : 0) }
    })
    .filter(({ found }) => found > 0 || !words.length)
    .sort((one, other) => other.score - one.score)
    .slice(0, FOUND_LIMIT)
    .map(({ guide }) => guide)
}
