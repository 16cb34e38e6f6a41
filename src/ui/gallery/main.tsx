import '../styles/index.css'
import { StrictMode, useState } from 'react'
import { createRoot } from 'react-dom/client'
import { TabStrip } from '../TabStrip'
import { DialogsView } from './DialogsView'
import { ListView } from './ListView'
import { StatesView } from './StatesView'

const VIEWS = { states: StatesView, list: ListView, dialogs: DialogsView }
type ViewId = keyof typeof VIEWS

const tabs: { id: ViewId; label: string }[] = [
  { id: 'states', label: 'الحالات' },
  { id: 'list', label: 'نافذة قائمة' },
  { id: 'dialogs', label: 'النوافذ المنبثقة' },
]

/** Every shared widget in all its states, without a host or a server. Development builds only. */
function Gallery() {
  const [view, setView] = useState<ViewId>(() => tabs.find(({ id }) => `#${id}` === location.hash)?.id ?? 'states')
  const View = VIEWS[view]
  function show(id: ViewId) {
    location.hash = id
    setView(id)
  }
  return (
    <div className="flex h-full flex-col gap-3 px-6 py-3">
      <TabStrip label="أقسام المعرض" tabs={tabs} value={view} onChange={show} />
      <View />
    </div>
  )
}

const root = document.getElementById('root')
if (root) {
  root.style.height = '100%'
  createRoot(root).render(
    <StrictMode>
      <Gallery />
    </StrictMode>,
  )
}
