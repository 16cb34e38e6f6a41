import type { ReactNode } from 'react'

/** A list that takes the window's height, with a summary beside it; a narrow window shows the list alone. */
export const SideColumns = ({ aside, children }: { aside: ReactNode; children: ReactNode }) => (
  <div className="k-aside-cols">
    <div className="k-main-col">{children}</div>
    <aside className="k-panel">{aside}</aside>
  </div>
)
