// A small panel with controls that opens from a button. For a list of actions, use `Menu`.

import * as Parts from 'radix-ui/popover'
import type { ReactElement, ReactNode } from 'react'
import { leaveOwnEscape } from '../behaviour/own-escape.ts'
import { classes } from '../classes.ts'

interface PopoverProps {
  /** What the panel is for, read by screen readers. */
  label: string
  /** The button that opens the panel. It must pass on its properties and its ref, as `Button` and `IconButton` do. */
  trigger: ReactElement
  onOpen?: () => void
  className?: string
  children: ReactNode
}

export function Popover({ label, trigger, onOpen, className, children }: PopoverProps) {
  return (
    <Parts.Root onOpenChange={(isOpen) => isOpen && onOpen?.()}>
      <Parts.Trigger asChild>{trigger}</Parts.Trigger>
      <Parts.Portal>
        <Parts.Content
          aria-label={label}
          onCloseAutoFocus={keepMovedFocus}
          onEscapeKeyDown={leaveOwnEscape}
          align="end"
          sideOffset={4}
          collisionPadding={8}
          className={classes(
            'z-menu max-h-(--radix-popover-content-available-height) animate-appear overflow-y-auto',
            'rounded-lg bg-card p-3 text-base text-ink shadow-float outline-none',
            className,
          )}
        >
          {children}
        </Parts.Content>
      </Parts.Portal>
    </Parts.Root>
  )
}

/** A button of the panel may have put the focus into a field, which keeps it then. */
function keepMovedFocus(event: Event) {
  if (document.activeElement !== document.body) event.preventDefault()
}

/** Closes the panel around it when the button inside is pressed. */
export function PopoverClose({ children }: { children: ReactElement }) {
  return <Parts.Close asChild>{children}</Parts.Close>
}
