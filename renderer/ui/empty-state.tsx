// A list or a page that has nothing to show yet: what will stand here, and the one thing to do for it.

import type { ReactNode } from 'react'
import { classes } from './classes.ts'

interface EmptyStateProps {
  icon?: ReactNode
  title: string
  children?: ReactNode
  action?: ReactNode
  className?: string
}

export function EmptyState({ icon, title, children, action, className }: EmptyStateProps) {
  return (
    <div className={classes('flex flex-col items-center justify-center px-6 py-12 text-center', className)}>
      {icon && <div className="mb-3 text-faint">{icon}</div>}
      <p className="text-lg font-medium text-ink">{title}</p>
      {children && <p className="mt-1 max-w-90 text-base text-balance text-muted">{children}</p>}
      {action && <div className="mt-4">{action}</div>}
    </div>
  )
}
