// A button with only an icon, for actions whose icon everybody knows: close, more, copy. For all others, use `Button`.

import type { ComponentProps, ReactNode } from 'react'
import { classes } from './classes.ts'
import { PlainButton } from './plain-button.tsx'

const SIZES = { sm: 'size-6', md: 'size-7.5', lg: 'size-9' }
const CORNERS = { sm: 'rounded-sm', md: 'rounded-md', lg: 'rounded-md' }

interface IconButtonProps extends Omit<ComponentProps<'button'>, 'children'> {
  /** What the button does, for screen readers and as its tooltip. */
  label: string
  icon: ReactNode
  size?: keyof typeof SIZES
  /** For a button at the edge of a card, which has large corners itself. */
  isRound?: boolean
  /** Whether the button is on, if it switches something on and off. */
  pressed?: boolean
}

export function IconButton({
  label,
  icon,
  size = 'md',
  isRound,
  pressed,
  className,
  ...rest
}: IconButtonProps) {
  return (
    <PlainButton
      title={label}
      {...rest}
      aria-label={label}
      aria-pressed={pressed}
      className={classes(
        'inline-flex shrink-0 items-center justify-center text-muted transition-colors',
        'enabled:hover:bg-ink/6 enabled:hover:text-ink enabled:active:bg-ink/10 data-[state=open]:bg-ink/8 data-[state=open]:text-ink',
        'disabled:opacity-45 aria-pressed:bg-ink/8 aria-pressed:text-ink',
        SIZES[size],
        isRound ? 'rounded-full' : CORNERS[size],
        className,
      )}
    >
      {icon}
    </PlainButton>
  )
}
