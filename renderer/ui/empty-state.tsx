// Takes the place of an empty list or page. It says what will be here, and has a button for the next step.

import type { ReactNode } from 'react'
import { classes } from './classes.ts'

interface EmptyStateProps {
  title: string
  action?: ReactNode
  className?: string
}

export function EmptyState({ title, action, className }: EmptyStateProps) {
  return (
    <div className={classes('flex flex-col items-center justify-center px-6 py-12 text-center', className)}>
      <p className="text-lg font-medium text-ink">{title}</p>
      {action && <div className="mt-4">{action}</div>}
    </div>
  )
}
