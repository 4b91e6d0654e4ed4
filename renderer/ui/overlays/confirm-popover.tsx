// For what can't be undone: the button only asks, and what acts lies beside it, out of a double click's way.

import * as Parts from 'radix-ui/popover'
import type { ReactElement, ReactNode } from 'react'
import { Button } from '../button.tsx'

interface ConfirmPopoverProps {
  /** The button that asks; it has to pass on its properties and its ref, as Button and IconButton do. */
  trigger: ReactElement
  isOpen: boolean
  onOpenChange: (isOpen: boolean) => void
  question: string
  /** What will be gone. */
  consequence: string
  /** A choice that belongs to the answer. */
  children?: ReactNode
  /** The button that goes ahead. */
  confirm: ReactElement
  /** It does, and can't be called off any more. */
  isBusy?: boolean
}

/** A press elsewhere leaves the question open. */
export function ConfirmPopover({
  trigger,
  isOpen,
  onOpenChange,
  question,
  consequence,
  children,
  confirm,
  isBusy,
}: ConfirmPopoverProps) {
  return (
    <Parts.Root open={isOpen} onOpenChange={onOpenChange}>
      {/* The second click of a double click would close the question again. */}
      <Parts.Trigger asChild onClick={(event) => event.detail > 1 && event.preventDefault()}>
        {trigger}
      </Parts.Trigger>
      <Parts.Portal>
        <Parts.Content
          align="end"
          sideOffset={6}
          collisionPadding={12}
          aria-label={question}
          onInteractOutside={(event) => event.preventDefault()}
          onCloseAutoFocus={(event) => {
            // A menu that was opened instead would lose the focus, and close again.
            if (document.activeElement !== document.body) event.preventDefault()
          }}
          className="no-drag z-menu w-76 animate-appear rounded-lg bg-card p-4 shadow-float outline-none"
        >
          <p className="font-semibold text-ink">{question}</p>
          <p className="mt-1 text-muted">{consequence}</p>
          <div className="mt-2 empty:hidden">{children}</div>
          <div className="mt-4 flex justify-end gap-2">
            <Button disabled={isBusy} onClick={() => onOpenChange(false)}>
              Cancel
            </Button>
            {confirm}
          </div>
        </Parts.Content>
      </Parts.Portal>
    </Parts.Root>
  )
}
