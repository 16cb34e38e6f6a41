import type { ReactNode } from 'react'

/** One subject of a person's file. */
export const FileSection = ({ title, children }: { title: string; children: ReactNode }) => (
  <section className="k-section">
    <h3>{title}</h3>
    {children}
  </section>
)
