import { create } from 'zustand'
import { type TimeFormat, timeFormatSchema } from '../../shared/session'

declare global {
  /** Set by a page that embeds the interface. */
  var KESTAV_TIME_CONFIG: { format?: unknown } | undefined
}

type TimeFormatState = { format: TimeFormat; setFormat: (format: TimeFormat) => void }

export const TimeFormatStore = create<TimeFormatState>()((set) => ({
  format: globalThis.KESTAV_TIME_CONFIG?.format === '24' ? '24' : '12',
  setFormat: (format) => set({ format }),
}))

export const useTimeFormat = (): TimeFormat => TimeFormatStore((state) => state.format)

/** An embedding page may switch the format by the window event "kestav:time-format". */
if (typeof window !== 'undefined') {
  window.addEventListener('kestav:time-format', (event) => {
    const format = timeFormatSchema.safeParse((event as CustomEvent<unknown>).detail)
    if (format.success) TimeFormatStore.getState().setFormat(format.data)
  })
}
