import { Maximize2, Minimize2, Minus, X } from 'lucide-react'
import type { WindowDefinition } from '../../navigation/windowRegistry'
import { WindowStore } from '../../state/windows'
import { joinClasses } from '../../ui/classes'
import { IconButton } from '../../ui/IconButton'

export function WindowHeader({ definition }: { definition: WindowDefinition }) {
  const { title, subtitle, icon: WindowIcon, accent, compactHeader } = definition
  const expanded = WindowStore((s) => s.expanded)
  const { minimize, toggleExpanded, close } = WindowStore.getState()
  return (
    <header className={joinClasses('k-frame-head', compactHeader && 'compact')}>
      <span className="k-tile" data-accent={accent}>
        <WindowIcon className="i l" />
      </span>
      <div className="k-grow">
        <h1 className="k-cut">{title}</h1>
        {!compactHeader && <p className="k-cut">{subtitle}</p>}
      </div>
      {/* biome-ignore lint/a11y/useSemanticElements: a fieldset belongs to a form */}
      <div className="k-winctl" role="group" aria-label="التحكم بالنافذة">
        <IconButton size="small" label="تصغير إلى الشريط العلوي" onClick={minimize}>
          <Minus className="i s" />
        </IconButton>
        <IconButton size="small" label={expanded ? 'استعادة الحجم' : 'توسيع النافذة'} onClick={toggleExpanded}>
          {expanded ? <Minimize2 className="i s" /> : <Maximize2 className="i s" />}
        </IconButton>
        <IconButton size="small" label="إغلاق النافذة" onClick={close}>
          <X className="i s" />
        </IconButton>
      </div>
    </header>
  )
}
