import type { ReactNode } from 'react'

/** The panels of one section, scrolled together below the tabs. */
export const PanelStack = ({ children }: { children: ReactNode }) => (
  <div className="flex min-h-0 flex-1 flex-col gap-2.5 overflow-auto p-px [&>*]:shrink-0">{children}</div>
)
