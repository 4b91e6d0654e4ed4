// Asks before something is done that can't be undone. The button opens a small panel with the question; the button that confirms
// lies beside the first one, so that a double click doesn't confirm.

import * as Parts from 'radix-ui/popover'
import type { ReactElement, ReactNode } from 'react'
import { textIn } from '../../../src/shared/interface-language.ts'
import { Button } from '../button.tsx'
import { useLanguage } from '../language.ts'

interface ConfirmPopoverProps {
  /** The button that opens the question. It must pass on its properties and its ref, as `Button` and `IconButton` do. */
  trigger: ReactElement
  isOpen: boolean
  onOpenChange: (isOpen: boolean) => void
  question: string
  /** What will be lost. */
  consequence: string
  /** Further choices between the question and the buttons. */
  children?: ReactNode
  /** The button that confirms. */
  confirm: ReactElement
  /** The action is running and can't be cancelled. */
  isBusy?: boolean
}

/** The panel stays open when the user clicks elsewhere. */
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
  const language = useLanguage()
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
            // Something else may have the focus already. A menu, for instance, would close if it lost the focus.
            if (document.activeElement !== document.body) event.preventDefault()
          }}
          className="z-menu w-76 animate-appear rounded-lg bg-card p-4 shadow-float outline-none"
        >
          <p className="font-semibold text-ink">{question}</p>
          <p className="mt-1 text-muted">{consequence}</p>
          <div className="mt-2 empty:hidden">{children}</div>
          <div className="mt-4 flex justify-end gap-2">
            <Button disabled={isBusy} onClick={() => onOpenChange(false)}>
              {textIn(language, { en: 'Cancel', zh: '取消' })}
            </Button>
            {confirm}
          </div>
        </Parts.Content>
      </Parts.Portal>
    </Parts.Root>
  )
}
