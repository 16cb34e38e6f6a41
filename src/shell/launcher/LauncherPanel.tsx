import { History, Search, SearchX, Star } from 'lucide-react'
import { type KeyboardEvent, type RefObject, useId, useLayoutEffect, useRef, useState } from 'react'
import { joinClasses } from '../../ui/classes'
import { Overlay } from '../../ui/dialogs/Overlay'
import { usePressOutside } from '../../ui/dialogs/pressOutside'
import { EmptyState } from '../../ui/EmptyState'
import { useEscape } from '../../ui/keys/keyLayers'
import { walkList } from '../../ui/lists/walkList'
import { LauncherRow } from './LauncherRow'
import { LAUNCHER_MARGIN, type LauncherRowEntry, launcherColumns, launcherRowId, launcherWidth } from './launcherRows'
import { NavigationStore } from './navigationStore'
import type { NavigationItem } from './navigationTree'
import { openNavigationItem, usePermittedNavigation } from './permittedNavigation'
import { rankCommands } from './searchText'

type LauncherPanelProps = { closing: boolean; anchor: RefObject<HTMLElement | null>; onClose: () => void }

/** Every page that has no button of its own: favourites, recent ones, and all by section. */
export function LauncherPanel({ closing, anchor, onClose }: LauncherPanelProps) {
  const { groups, items, byId } = usePermittedNavigation()
  const favorites = known(
    NavigationStore((s) => s.favorites),
    byId,
  )
  const recent = known(
    NavigationStore((s) => s.recent),
    byId,
  )
  const [text, setText] = useState('')
  const [chosen, setChosen] = useState<string | null>(null)
  const panel = useRef<HTMLDivElement>(null)
  const field = useRef<HTMLInputElement>(null)
  const listId = useId()
  const { width, notch } = useGeometry(anchor)
  useEscape('shell', !closing, onClose)
  usePressOutside(panel, anchor, !closing, onClose)
  useFocus(panel, field, anchor)

  const searching = text.trim() !== ''
  const results = searching ? rankCommands(items, text) : []
  const rowsOf = (list: NavigationItem[], prefix: string) => list.map((item) => ({ key: prefix + item.id, item }))
  const sections = groups.map((group) => ({ ...group, rows: rowsOf(group.items, `g:${group.id}:`) }))
  const favoriteRows = rowsOf(favorites, 'f:')
  const resultRows = rowsOf(results, 'r:')
  const rows = searching ? resultRows : [...favoriteRows, ...sections.flatMap((section) => section.rows)]
  const highlighted = rows.find((row) => row.key === chosen) ?? rows[0]

  function open(item: NavigationItem) {
    onClose()
    openNavigationItem(item)
  }

  function highlight({ key }: LauncherRowEntry) {
    setChosen(key)
    document.getElementById(launcherRowId(key))?.scrollIntoView({ block: 'nearest' })
  }

  function press(event: KeyboardEvent) {
    const isKnown = walkList(event, {
      options: rows,
      current: highlighted,
      onMove: highlight,
      onChoose: ({ item }) => open(item),
      homeAndEnd: !searching,
    })
    // The panel has one field.
    if (!isKnown && event.key === 'Tab') event.preventDefault()
  }

  const row = ({ key, item }: LauncherRowEntry) => (
    <LauncherRow
      key={key}
      item={item}
      rowId={launcherRowId(key)}
      highlighted={key === highlighted?.key}
      onOpen={() => open(item)}
      onHover={() => setChosen(key)}
    />
  )
  const columns = {
    gridTemplateColumns: `repeat(${launcherColumns(width, sections.length)}, minmax(0, 1fr))`,
  }

  return (
    <Overlay>
      {/* biome-ignore lint/a11y/noStaticElementInteractions: a dialog; the keys come from its text field */}
      <div
        ref={panel}
        dir="rtl"
        className={joinClasses('k-launcher', closing && 'leaving')}
        style={{ width, '--notch': `${notch}px` } as React.CSSProperties}
        {...(closing ? { inert: true } : { role: 'dialog', 'aria-label': 'المزيد' })}
        onMouseDown={(event) => {
          // The focus stays in the text field, from which the keys drive the list.
          if (event.target !== field.current) event.preventDefault()
        }}
      >
        <label className="k-search">
          <Search className="i" />
          <input
            ref={field}
            type="search"
            role="combobox"
            aria-label="ابحث عن صفحة أو وظيفة"
            aria-expanded
            aria-controls={listId}
            aria-activedescendant={highlighted && launcherRowId(highlighted.key)}
            placeholder="ابحث عن صفحة أو وظيفة..."
            autoComplete="off"
            spellCheck={false}
            value={text}
            onChange={(event) => {
              setText(event.target.value)
              setChosen(null)
            }}
            onKeyDown={press}
          />
          <span className="k-key">Ctrl + K</span>
        </label>
        <div id={listId} className="list" role="listbox" aria-label="الصفحات" tabIndex={-1}>
          {searching && resultRows.length > 0 && (
            <>
              <h3>النتائج</h3>
              <div className="cols" style={columns}>
                {resultRows.map(row)}
              </div>
            </>
          )}
          {rows.length === 0 && (
            <div role="status">
              {searching ? (
                <EmptyState
                  icon={SearchX}
                  title={`لا توجد نتائج لـ «${text.trim()}»`}
                  hint="جرّب اسماً آخر أو جزءاً من الكلمة"
                />
              ) : (
                <EmptyState title="لا توجد صفحات بعد" hint="ستظهر الصفحات هنا فور إضافتها إلى قائمة التنقّل" />
              )}
            </div>
          )}
          {!searching && favoriteRows.length > 0 && (
            <>
              <h3>
                <Star className="i" />
                المفضلة
              </h3>
              <div className="cols" style={columns}>
                {favoriteRows.map(row)}
              </div>
            </>
          )}
          {!searching && recent.length > 0 && (
            <>
              <h3>
                <History className="i" />
                آخر استخدام
              </h3>
              <div className="recent">
                {recent.map((item) => (
                  <button key={item.id} type="button" className="k-choice" tabIndex={-1} onClick={() => open(item)}>
                    <item.icon className="i" />
                    {item.label}
                  </button>
                ))}
              </div>
            </>
          )}
          {!searching && (
            <div className="cols" style={columns}>
              {sections.map(({ id, title, icon: SectionIcon, rows: sectionRows }) => (
                // biome-ignore lint/a11y/useSemanticElements: a fieldset belongs to a form
                <div key={id} role="group" aria-label={title}>
                  <h3>
                    <SectionIcon className="i" />
                    {title}
                  </h3>
                  {sectionRows.map(row)}
                </div>
              ))}
            </div>
          )}
        </div>
      </div>
    </Overlay>
  )
}

/** The stored pages that this session may open. */
const known = (ids: string[], pages: Map<string, NavigationItem>) => ids.flatMap((id) => pages.get(id) ?? [])

/** The panel stands at the right edge of the window whatever the direction, with its notch under the launcher button. */
function useGeometry(anchor: RefObject<HTMLElement | null>) {
  const [geometry, setGeometry] = useState({ width: launcherWidth(window.innerWidth), notch: 40 })
  useLayoutEffect(() => {
    function measure() {
      const box = anchor.current?.getBoundingClientRect()
      setGeometry({
        width: launcherWidth(window.innerWidth),
        notch: box ? window.innerWidth - LAUNCHER_MARGIN - (box.left + box.width / 2) : 40,
      })
    }
    measure()
    window.addEventListener('resize', measure)
    return () => window.removeEventListener('resize', measure)
  }, [anchor])
  return geometry
}

function useFocus(
  panel: RefObject<HTMLElement | null>,
  field: RefObject<HTMLElement | null>,
  anchor: RefObject<HTMLElement | null>,
) {
  useLayoutEffect(() => {
    const frame = requestAnimationFrame(() => field.current?.focus())
    const element = panel.current
    const opener = anchor.current
    return () => {
      cancelAnimationFrame(frame)
      const focused = document.activeElement
      if (!focused || focused === document.body || element?.contains(focused)) opener?.focus()
    }
  }, [panel, field, anchor])
}
