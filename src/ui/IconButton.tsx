import type { ComponentProps, ReactNode } from 'react'
import { joinClasses } from './classes'

type IconButtonProps = Omit<ComponentProps<'button'>, 'children' | 'aria-label' | 'title'> & {
  /** The accessible name, also shown as the tooltip. */
  label: string
  children: ReactNode
  tone?: 'default' | 'danger'
  size?: 'medium' | 'small'
}

export function IconButton({ label, tone, size, className, type = 'button', ...button }: IconButtonProps) {
  return (
    <button
      {...button}
      type={type}
      aria-label={label}
      title={label}
      className={joinClasses('k-icon-btn', size === 'small' && 'sm', tone === 'danger' && 'danger', className)}
    />
  )
}
