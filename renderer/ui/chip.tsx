// A small label that says something about an item: a tag, a state or a count. It can't be clicked; use a `Button` of size "sm"
// for that.

import type { ReactNode } from 'react'
import { classes } from './classes.ts'

const TONES = {
  neutral: 'bg-ink/6 text-muted',
  accent: 'bg-accent/12 text-accent',
  success: 'bg-success/12 text-success',
  warning: 'bg-warning/14 text-warning',
  danger: 'bg-danger/10 text-danger',
}

interface ChipProps {
  tone?: keyof typeof TONES
  icon?: ReactNode
  title?: string
  className?: string
  children: ReactNode
}

export function Chip({ tone = 'neutral', icon, title, className, children }: ChipProps) {
  return (
    <span
      title={title}
      className={classes(
        'inline-flex h-5 max-w-full min-w-0 items-center gap-1 rounded-sm px-1.5 text-xs font-medium',
        TONES[tone],
        className,
      )}
    >
      {icon}
      <span className="truncate">{children}</span>
    </span>
  )
}
