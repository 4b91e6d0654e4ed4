// More than a name: a sentence, or a name with its shortcut. For a plain name the `title` of the element is enough.

import * as Parts from 'radix-ui/tooltip'
import type { ReactElement, ReactNode } from 'react'

interface TooltipProps {
  content: ReactNode
  /** One element that can take the focus and passes on its properties and its ref. */
  children: ReactElement
  side?: 'top' | 'right' | 'bottom' | 'left'
}

const WAIT_MS = 400

export function Tooltip({ content, children, side = 'top' }: TooltipProps) {
  return (
    <Parts.Provider delayDuration={WAIT_MS}>
      <Parts.Root>
        <Parts.Trigger asChild>{children}</Parts.Trigger>
        <Parts.Portal>
          <Parts.Content
            side={side}
            sideOffset={6}
            collisionPadding={8}
            className="z-menu max-w-64 animate-fade rounded-md bg-ink px-2 py-1 text-sm text-surface shadow-float"
          >
            {content}
          </Parts.Content>
        </Parts.Portal>
      </Parts.Root>
    </Parts.Provider>
  )
}
