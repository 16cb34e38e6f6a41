import { CornerDownLeft, Search } from 'lucide-react'
import { type KeyboardEvent, useEffect, useId, useRef, useState } from 'react'
import { Overlay } from '../../ui/dialogs/Overlay'
import { useReturnFocus } from '../../ui/dialogs/returnFocus'
import { Scrim } from '../../ui/dialogs/Scrim'
import { useEscape } from '../../ui/keys/keyLayers'
import { walkList } from '../../ui/lists/walkList'
import { Presence, useLeaving } from '../../ui/Presence'
import type { PaletteCommand } from './paletteCommands'
import { rankCommands } from './searchText'

type PaletteContent = { commands: PaletteCommand[]; onClose: () => void }

/** Finds a window, a page or an action by a few letters. */
export const QuickSearchPalette = ({ open, ...content }: PaletteContent & { open: boolean }) => (
  <Presence open={open}>
    <OpenPalette {...content} />
  </Presence>
)

function OpenPalette({ commands, onClose }: PaletteContent) {
  const [text, setText] = useState('')
  const [selected, setSelected] = useState(0)
  const scrim = useRef<HTMLDivElement>(null)
  const field = useRef<HTMLInputElement>(null)
  const list = useRef<HTMLDivElement>(null)
  const listId = useId()
  const leaving = useLeaving(scrim)
  useEscape('shell', !leaving, onClose)
  useReturnFocus(scrim, leaving)

  useEffect(() => {
    const frame = requestAnimationFrame(() => field.current?.focus())
    return () => cancelAnimationFrame(frame)
  }, [])

  const rows = text.trim() ? rankCommands(commands, text) : commands

  function run(command: PaletteCommand) {
    onClose()
    command.run()
  }

  function select(command: PaletteCommand) {
    const row = rows.indexOf(command)
    setSelected(row)
    list.current?.children[row]?.scrollIntoView({ block: 'nearest' })
  }

  function press(event: KeyboardEvent) {
    const walk = { options: rows, current: rows[selected], onMove: select, onChoose: run, homeAndEnd: false }
    // The palette has one field.
    if (!walkList(event, walk) && event.key === 'Tab') event.preventDefault()
  }

  return (
    <Overlay>
      <Scrim ref={scrim} leaving={leaving} onPress={onClose} className="faint k-palette-scrim">
        {/* biome-ignore lint/a11y/noStaticElementInteractions: a dialog; the keys come from its text field */}
        <div
          className="k-palette"
          {...(!leaving && { role: 'dialog', 'aria-label': 'بحث سريع' })}
          onKeyDown={press}
          onMouseDown={(event) => {
            // The focus stays in the text field, from which the keys drive the list.
            if (event.target !== field.current) event.preventDefault()
          }}
        >
          <label className="ask">
            <Search className="i" />
            <input
              ref={field}
              type="search"
              role="combobox"
              aria-label="بحث"
              aria-expanded
              aria-controls={listId}
              aria-activedescendant={rows[selected] && `${listId}-${selected}`}
              placeholder="ابحث عن نافذة أو إجراء…"
              autoComplete="off"
              spellCheck={false}
              value={text}
              onChange={(event) => {
                setText(event.target.value)
                setSelected(0)
                list.current?.scrollTo(0, 0)
              }}
            />
            <span className="k-key">Esc</span>
          </label>
          {/* biome-ignore-start lint/a11y/useFocusableInteractive: the focus stays in the text field */}
          {/* biome-ignore-start lint/a11y/useKeyWithClickEvents: the text field has the keys */}
          <div ref={list} id={listId} role="listbox" aria-label="النتائج">
            {rows.map((command, row) => (
              <div
                key={command.id}
                id={`${listId}-${row}`}
                role="option"
                aria-selected={row === selected}
                onPointerMove={() => setSelected(row)}
                onClick={() => run(command)}
              >
                <command.icon className="i" />
                <span className="k-grow k-cut">{command.label}</span>
                {command.hint && <span className="k-key">{command.hint}</span>}
                {row === selected && <CornerDownLeft className="i s" />}
              </div>
            ))}
          </div>
          {/* biome-ignore-end lint/a11y/useKeyWithClickEvents: the text field has the keys */}
          {/* biome-ignore-end lint/a11y/useFocusableInteractive: the focus stays in the text field */}
          {rows.length === 0 && <p className="none">لا توجد نتائج مطابقة</p>}
        </div>
      </Scrim>
    </Overlay>
  )
}
