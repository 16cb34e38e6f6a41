import type { ReactNode } from 'react'
import type { Icon } from '../../../ui/icon'

export const SupplierSectionBox = ({ title, children }: { title: string; children: ReactNode }) => (
  <section className="k-box" aria-label={title}>
    <h3 className="mb-1 font-bold">{title}</h3>
    {children}
  </section>
)

export const SupplierEmptyBox = ({ icon: BoxIcon, message }: { icon: Icon; message: string }) => (
  <div className="k-soft flex flex-col items-center gap-2 rounded-lg border border-dashed border-line-strong p-6">
    <BoxIcon className="i l k-faint" />
    {message}
  </div>
)
