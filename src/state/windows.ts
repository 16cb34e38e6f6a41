import { create } from 'zustand'

/** The windows in registry order. */
export const WINDOW_IDS = [
  'orders',
  'purchases',
  'products',
  'pos',
  'reports',
  'suppliers',
  'employees',
  'finance',
  'customers',
  'expenses',
  'shipping',
  'branches',
  'permissions',
  'catalog',
  'pricing',
  'storeAnalytics',
  'productLinks',
] as const
export type WindowId = (typeof WINDOW_IDS)[number]

type WindowModel = {
  /** Null shows the workspace home. */
  active: WindowId | null
  previous: WindowId | null
  minimized: ReadonlySet<WindowId>
  expanded: boolean
  /** Counts the changes of the active window. */
  revision: number
}
type WindowState = WindowModel & {
  open: (id: WindowId) => void
  toggle: (id: WindowId) => void
  close: () => void
  minimize: () => void
  toggleExpanded: () => void
  reset: () => void
}

const initial = (): WindowModel => ({
  active: null,
  previous: null,
  minimized: new Set(),
  expanded: false,
  revision: 0,
})

export const WindowStore = create<WindowState>()((set, get) => ({
  ...initial(),
  open: (id) => {
    const { active, minimized, revision } = get()
    if (active === id) return
    set({
      active: id,
      previous: active,
      minimized: new Set([...minimized].filter((other) => other !== id)),
      revision: revision + 1,
    })
  },
  toggle: (id) => (get().active === id ? get().close() : get().open(id)),
  close: () => {
    const { active, revision } = get()
    if (active) set({ active: null, previous: active, revision: revision + 1 })
  },
  minimize: () => {
    const { active, minimized } = get()
    if (!active) return
    set({ minimized: new Set([...minimized, active]) })
    get().close()
  },
  toggleExpanded: () => set(({ expanded }) => ({ expanded: !expanded })),
  reset: () => set(initial()),
}))
