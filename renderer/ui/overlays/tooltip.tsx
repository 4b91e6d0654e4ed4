// A tooltip for a whole sentence, or for a name with its shortcut. For a name alone, the attribute `title` is enough.

import * as Parts from 'radix-ui/tooltip'
import type { ReactElement, ReactNode } from 'react'

interface TooltipProps {
  content: ReactNode
  /** The element that the tooltip explains. It must be able to have the focus, and pass on its properties and its ref. */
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
