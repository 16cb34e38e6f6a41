import type { ReactNode } from 'react'
import { messageForUsers } from '../api/errors'
import type { Icon } from './icon'

type SettingsSectionProps = { title: string; icon: Icon; children: ReactNode }

/** A card of the settings window. */
export const SettingsSection = ({ title, icon: SectionIcon, children }: SettingsSectionProps) => (
  <section className="k-panel k-set">
    <h3>
      <SectionIcon className="i" />
      {title}
    </h3>
    {children}
  </section>
)

type SettingsRowProps = { title: string; hint?: ReactNode; children?: ReactNode }

export const SettingsRow = ({ title, hint, children }: SettingsRowProps) => (
  <div className="k-set-row">
    <div>
      <b>{title}</b>
      {hint && <small>{hint}</small>}
    </div>
    {children}
  </div>
)

type SettingsSwitchProps = { label: string; on: boolean; onChange: (on: boolean) => void; disabled?: boolean }

export const SettingsSwitch = ({ label, on, onChange, disabled }: SettingsSwitchProps) => (
  <button
    type="button"
    role="switch"
    className="k-switch"
    aria-checked={on}
    aria-label={label}
    disabled={disabled}
    onClick={() => onChange(!on)}
  />
)

export const setupErrorText = (error: unknown) => messageForUsers(error, 'تعذر إكمال الإعداد')

/** A line of text in a card. */
export const SettingsNote = ({ children }: { children: ReactNode }) => <p className="k-set-note">{children}</p>

/** What went wrong with an action of the card. */
export const SettingsAlert = ({ message }: { message: string | null | undefined }) =>
  message ? (
    <p className="k-note my-2" data-tone="danger" role="alert">
      {messageForUsers(message, 'تعذّرت العملية. أعد المحاولة.')}
    </p>
  ) : null
