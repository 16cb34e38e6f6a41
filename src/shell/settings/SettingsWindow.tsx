import { X } from 'lucide-react'
import { useEffect, useLayoutEffect, useRef, useState } from 'react'
import { NO_DRAFT } from '../../marks'
import { usePermissionKeys } from '../../navigation/windowAccess'
import { ShellPanelStore } from '../../state/shellPanels'
import { CrossFade } from '../../ui/CrossFade'
import { Overlay } from '../../ui/dialogs/Overlay'
import { useReturnFocus } from '../../ui/dialogs/returnFocus'
import { Scrim } from '../../ui/dialogs/Scrim'
import { IconButton } from '../../ui/IconButton'
import { useEscape } from '../../ui/keys/keyLayers'
import { Presence, useLeaving } from '../../ui/Presence'
import { SETTINGS_SECTIONS, type SettingsSectionId } from './settingsSections'

type SettingsContent = {
  selected: SettingsSectionId
  onSelect: (section: SettingsSectionId) => void
  onClose: () => void
}

export function SettingsWindow({ open, onClose }: { open: boolean; onClose: () => void }) {
  const [selected, setSelected] = useState<SettingsSectionId>('account')
  const target = ShellPanelStore((s) => s.settingsTarget)
  useLayoutEffect(() => {
    if (!open || !target) return
    setSelected(target)
    // Taken over: the next opening shows the section that was selected last.
    ShellPanelStore.getState().clearSettingsTarget()
  }, [open, target])
  return (
    <Presence open={open}>
      <OpenSettings selected={(open && target) || selected} onSelect={setSelected} onClose={onClose} />
    </Presence>
  )
}

function OpenSettings({ selected, onSelect, onClose }: SettingsContent) {
  const permissions = usePermissionKeys()
  const scrim = useRef<HTMLDivElement>(null)
  const leaving = useLeaving(scrim)
  useEscape('shell', !leaving, onClose)
  useReturnFocus(scrim, leaving)
  useEffect(() => scrim.current?.querySelector<HTMLElement>('[aria-current]')?.focus(), [])
  const sections = SETTINGS_SECTIONS.filter(({ permission }) => !permission || permissions.includes(permission))
  const { id } = sections.find((section) => section.id === selected) ?? SETTINGS_SECTIONS[0]
  return (
    <Overlay>
      <Scrim ref={scrim} leaving={leaving} onPress={onClose} className="faint">
        <div
          className="k-settings"
          {...NO_DRAFT}
          {...(!leaving && { role: 'dialog', 'aria-modal': true, 'aria-label': 'الإعدادات' })}
        >
          <nav aria-label="أقسام الإعدادات">
            <h2>الإعدادات</h2>
            {sections.map((section) => (
              <button
                key={section.id}
                type="button"
                aria-current={section.id === id ? 'page' : undefined}
                onClick={() => onSelect(section.id)}
              >
                <section.icon className="i" />
                {section.label}
              </button>
            ))}
          </nav>
          <IconButton label="إغلاق الإعدادات" className="close" onClick={onClose}>
            <X className="i" />
          </IconButton>
          <CrossFade view={id} className="pane">
            {(shown) => <Section id={shown} />}
          </CrossFade>
        </div>
      </Scrim>
    </Overlay>
  )
}

function Section({ id }: { id: SettingsSectionId }) {
  const section = SETTINGS_SECTIONS.find((entry) => entry.id === id)
  return section && <section.content />
}
