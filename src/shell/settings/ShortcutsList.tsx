import { Keyboard } from 'lucide-react'
import { SettingsSection } from '../../ui/settingsBlocks'

const SHORTCUTS = [
  ['Ctrl+K', 'بحث سريع'],
  ['Ctrl+1 … 4', 'فتح النوافذ'],
  ['Esc', 'إغلاق النافذة / اللوحة'],
  ['F2', 'نقطة البيع: بحث منتج'],
  ['F3', 'نقطة البيع: بحث زبون'],
  ['F9 / Ctrl+Enter', 'نقطة البيع: تنفيذ'],
] as const

export const ShortcutsList = () => (
  <SettingsSection title="اختصارات لوحة المفاتيح" icon={Keyboard}>
    <ul className="k-shortcuts">
      {SHORTCUTS.map(([keys, description]) => (
        <li key={keys} className="k-row">
          <span>{description}</span>
          <kbd className="k-key">{keys}</kbd>
        </li>
      ))}
    </ul>
  </SettingsSection>
)
