import { create } from 'zustand'
import { readStored, writeStored } from './storage'

const STORAGE_KEY = 'kestav-management:sounds'

export type SoundSettings = {
  enabled: boolean
  /** The typing sound alone; the others follow `enabled`. */
  typing: boolean
  /** Percent; 0 silences everything. */
  volume: number
}
export const defaultSoundSettings: SoundSettings = { enabled: true, typing: true, volume: 30 }

/** The settings with each well-typed value taken over; anything else leaves the setting as it was. */
function withValues(settings: SoundSettings, values: unknown): SoundSettings {
  const { enabled, typing, volume } = Object(values) as Record<keyof SoundSettings, unknown>
  return {
    enabled: typeof enabled === 'boolean' ? enabled : settings.enabled,
    typing: typeof typing === 'boolean' ? typing : settings.typing,
    volume:
      typeof volume === 'number' && Number.isFinite(volume)
        ? Math.round(Math.min(Math.max(volume, 0), 100))
        : settings.volume,
  }
}

export const loadSoundSettings = (): SoundSettings => withValues(defaultSoundSettings, readStored(STORAGE_KEY))

type SoundSettingsState = SoundSettings & { update: (values: Partial<SoundSettings>) => void }

export const SoundSettingsStore = create<SoundSettingsState>()((set, get) => ({
  ...loadSoundSettings(),
  update: (values) => {
    const settings = withValues(get(), values)
    writeStored(STORAGE_KEY, settings)
    set(settings)
  },
}))
