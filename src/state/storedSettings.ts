import type { z } from 'zod'
import { create } from 'zustand'
import { readStored, writeStored } from './storage'

type Fields<Settings> = { [Name in keyof Settings]: z.ZodType<Settings[Name]> }

/** The settings with each value that fits its field; any other leaves the setting as it was. */
function withValues<Settings extends object>(fields: Fields<Settings>, settings: Settings, values: unknown): Settings {
  const given = Object(values) as Record<string, unknown>
  const taken = Object.entries<z.ZodType>(fields).flatMap(([name, field]) => {
    const value = field.safeParse(given[name])
    return value.success ? [[name, value.data]] : []
  })
  return { ...settings, ...Object.fromEntries(taken) }
}

/**
 * Settings that this computer keeps between starts, as a store with `update` and `reset`. They are stored in the order
 * of the defaults, and one bad field falls back alone.
 */
export function storedSettings<Settings extends object>(key: string, defaults: Settings, fields: Fields<Settings>) {
  type State = Settings & { update: (change: Partial<Settings>) => void; reset: () => void }
  return create<State>()((set, get) => {
    function save(change: Partial<Settings>) {
      const { update: _, reset: __, ...settings } = get()
      const next = withValues(fields, settings as unknown as Settings, { ...settings, ...change })
      writeStored(key, next)
      set(next as Partial<State>)
    }
    return { ...withValues(fields, defaults, readStored(key)), update: save, reset: () => save(defaults) } as State
  })
}
