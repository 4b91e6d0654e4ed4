// A button with a text. A view has at most one `primary` button; the others are `secondary` (with an outline) or `quiet`
// (without). `accent` is for something that runs or needs the user, such as starting or ending a recording.

import type { ComponentProps, ReactNode } from 'react'
import { classes } from './classes.ts'
import { PlainButton } from './plain-button.tsx'
import { Spinner } from './spinner.tsx'

const VARIANTS = {
  primary: 'forced-colors:border bg-ink enabled:hover:bg-ink/85 enabled:active:bg-ink/75',
  secondary: 'border border-line bg-card shadow-card enabled:hover:bg-ink/4 enabled:active:bg-ink/8',
  quiet: 'enabled:hover:bg-ink/6 enabled:hover:text-ink enabled:active:bg-ink/10',
  accent: 'forced-colors:border bg-accent enabled:hover:bg-accent/88 enabled:active:bg-accent/78',
  danger: 'border border-line bg-card shadow-card enabled:hover:bg-danger/8 enabled:active:bg-danger/14',
}

/** The colour of the text. */
const TONES = {
  primary: 'text-surface',
  secondary: 'text-ink',
  quiet: 'text-muted',
  accent: 'text-accent',
  onAccent: 'text-on-accent',
  danger: 'text-danger',
}

const SIZES = {
  sm: 'h-6 gap-1 rounded-md px-2 text-sm',
  md: 'h-7.5 gap-1.5 rounded-md px-3 text-base',
  lg: 'h-10 gap-2 rounded-lg px-4 text-lg',
}

interface ButtonProps extends ComponentProps<'button'> {
  variant?: keyof typeof VARIANTS
  /** Another colour of the text than that of the variant, such as for a moment after something has worked or failed. */
  tone?: 'quiet' | 'accent' | 'danger'
  size?: keyof typeof SIZES
  /** Cuts its text off where there is little room. Other buttons keep their width. */
  isShrinkable?: boolean
  icon?: ReactNode
  /** Shows a spinner instead of the icon and disables the button. The text should say what is running. */
  busy?: boolean
}

export function Button({
  variant = 'secondary',
  tone,
  size = 'md',
  isShrinkable = false,
  icon,
  busy = false,
  disabled,
  className,
  children,
  ...rest
}: ButtonProps) {
  return (
    <PlainButton
      {...rest}
      disabled={disabled || busy}
      aria-busy={busy || undefined}
      className={classes(
        'inline-flex max-w-full items-center justify-center font-medium whitespace-nowrap',
        'transition-colors',
        !busy && 'disabled:opacity-45',
        isShrinkable ? 'min-w-0' : 'shrink-0',
        VARIANTS[variant],
        TONES[tone ?? (variant === 'accent' ? 'onAccent' : variant)],
        SIZES[size],
        className,
      )}
    >
      {busy ? <Spinner /> : icon}
      <span className="truncate">{children}</span>
    </PlainButton>
  )
}
